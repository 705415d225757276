#include "platform/replace_file.h"

#include "platform/at_once.h"
#include "platform/descriptor.h"
#include "platform/file_lock.h"
#include "platform/name_beside.h"
#include "platform/share_with_group.h"
#include "platform/sync_files.h"

#include <atomic>
#include <climits>
#include <deque>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <sys/stat.h>

namespace
{

thread_local int unsynced = 0;

// What a link leads to. In a folder that several users share, a link of one of them could lead what another
// writes into any file of his: it is refused, with an empty result.
std::string follow_link(std::string path)
{
    for (int links = 0; links < 40; ++links) {
        const descriptor link(open(path.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC));
        struct stat status;
        if (link.fd < 0 || fstat(link.fd, &status) != 0 || !S_ISLNK(status.st_mode))
            return path;
        if (status.st_uid != 0 && status.st_uid != geteuid()) {
            errno = EACCES;
            return "";
        }
        char target[PATH_MAX] = "";
        if (readlinkat(link.fd, "", target, sizeof target - 1) < 0)
            return "";
        path = std::filesystem::path(path).replace_filename(target);
    }
    errno = ELOOP;
    return "";
}

// Hidden, so that it is never the name of a page.
std::string temporary_of(const std::string &target, int number)
{
    return name_beside(target, ".", number ? ".tmp-" + std::to_string(number) : ".tmp");
}

// Never destroyed: a signal can still arrive while the program ends.
auto &abandoned = *new std::stop_source;
auto &making = *new std::mutex; // held until a new file is known to go with `abandoned`

bool is_named(int fd, const std::string &path)
{
    struct stat file, named;
    return fstat(fd, &file) == 0 && lstat(path.c_str(), &named) == 0 && file.st_ino == named.st_ino &&
           file.st_dev == named.st_dev;
}

// In a folder such as /tmp others cannot remove a file, and its owner may hold its lock for as long as he
// likes.
bool is_anothers(int fd, const std::string &path)
{
    struct stat file, folder;
    return fstat(fd, &file) != 0 || stat(directory_of(path).c_str(), &folder) != 0 ||
           (file.st_uid != geteuid() && (folder.st_mode & S_ISVTX));
}

// Waits for the writer before us, and removes what one that was killed has left. False: the name stays taken.
bool make_room(const std::string &path)
{
    constexpr int FLAGS = O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK;
    descriptor left(open(path.c_str(), O_RDWR | FLAGS));
    if (left.fd < 0 && errno == EACCES) // another user's; most disks lock it all the same
        left.fd = open(path.c_str(), O_RDONLY | FLAGS);
    if (left.fd < 0)
        return errno == ENOENT;
    if (is_anothers(left.fd, path) || !file_lock_wait(left.fd))
        return false;
    return !is_named(left.fd, path) || unlink(path.c_str()) == 0;
}

// The file beside the target, locked and empty, and gone again unless it took the target's place. The
// lock makes a second writer wait until the first is done.
class temporary_file
{
public:
    temporary_file(const std::string &target, mode_t mode) : file_(-1)
    {
        for (int number = 0; file_.fd < 0;) {
            path_ = temporary_of(target, number);
            descriptor made(make(mode));
            if (made.fd < 0) {
                if (errno != EEXIST)
                    return;
                if (!make_room(path_))
                    ++number;
                if (errno == EISDIR) // no program leaves that
                    return;
                continue;
            }
            if (mode & S_IWGRP)
                share_with_group(made.fd, target);
            file_lock_wait(made.fd);
            if (is_named(made.fd, path_))
                std::swap(file_.fd, made.fd);
            else // somebody took it for a leftover before it was locked
                at_end_.reset();
        }
    }
    ~temporary_file()
    {
        int error = errno;
        at_end_.reset();
        if (file_.fd >= 0 && !renamed_ && is_named(file_.fd, path_))
            unlink(path_.c_str());
        errno = error;
    }

    int fd() const { return file_.fd; }
    const std::string &path() const { return path_; }
    bool rename_to(const std::string &target, replace_over over)
    {
        at_end_.reset();                  // from here on the name can be another writer's
        if (!is_named(file_.fd, path_)) { // somebody removed ours, and it is so already
            errno = ENOENT;
            return false;
        }
        renamed_ = (over == REPLACE_NONE ? rename_new : rename)(path_.c_str(), target.c_str()) == 0;
        return renamed_;
    }

private:
    int make(mode_t mode)
    {
        std::lock_guard lock(making);
        const int made = open(path_.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode);
        const int error = errno;
        if (made >= 0)
            at_end_.emplace(abandoned.get_token(), [this] { unlink(path_.c_str()); });
        errno = error;
        return made;
    }

    std::string path_;
    descriptor file_;
    bool renamed_ = false;
    std::optional<std::stop_callback<std::function<void()>>> at_end_;
};

// Gives the file the owner and the permissions of the one that it will replace. Root writes other people's
// files too, and members of a group each other's: nobody may be locked out by that. Many shares give all
// files the permissions that they have for everybody: that is no failure, as long as nobody can do more with
// it.
bool take_after(int fd, const struct stat &old)
{
    constexpr mode_t OF_OTHERS = S_IRGRP | S_IWGRP | S_IROTH | S_IWOTH;
    if (fchown(fd, old.st_uid, old.st_gid) != 0)
        (void)!fchown(fd, static_cast<uid_t>(-1), old.st_gid);
    if (fchmod(fd, old.st_mode & 07777) == 0)
        return true;
    const int error = errno;
    struct stat made;
    const bool is_open = fstat(fd, &made) != 0 || (made.st_mode & ~old.st_mode & OF_OTHERS);
    errno = error;
    return !is_open;
}

// True when all that `write` wrote is in the file; with `sync`, on the disk.
bool fill(int fd, const std::function<int(FILE *)> &write, bool sync)
{
    // The stream closes a descriptor of its own: the lock belongs to the other one.
    descriptor own(fcntl(fd, F_DUPFD_CLOEXEC, 0));
    std::unique_ptr<FILE, int (*)(FILE *)> stream(own.fd < 0 ? nullptr : fdopen(own.fd, "w+"), fclose);
    if (!stream)
        return false;
    own.fd = -1;
    errno = 0;
    if (write(stream.get()) == 0 && fflush(stream.get()) == 0 && !ferror(stream.get()) &&
        (!sync || fsync(fd) == 0) && fclose(stream.release()) == 0)
        return true;
    int error = errno;
    stream.reset();
    errno = error ? error : EIO;
    return false;
}

// A rename is only on the disk for certain once its directory is.
void sync_directory_of(const std::string &path)
{
    descriptor opened(open(directory_of(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (opened.fd >= 0)
        fsync(opened.fd);
}

int write_text(FILE *out, std::string_view text)
{
    return fwrite(text.data(), 1, text.size(), out) == text.size() ? 0 : 1;
}

bool write_text(int fd, std::string_view text)
{
    while (!text.empty()) {
        const ssize_t written = write(fd, text.data(), text.size());
        if (written < 0 && errno != EINTR)
            return false;
        text.remove_prefix(static_cast<size_t>(std::max<ssize_t>(written, 0)));
    }
    return true;
}

// A file's new text on its way.
class replacement
{
public:
    replacement(const char *path, mode_t mode, replace_over over) : target_(follow_link(path)), over_(over)
    {
        if (target_.empty()) {
            result_ = REPLACE_NO_TEMPORARY;
            return;
        }
        struct stat old;
        const bool exists = stat(target_.c_str(), &old) == 0;
        // What is no file stays what it is: a rename over /dev/null would work, and be its end.
        if (exists && (over == REPLACE_NONE || !S_ISREG(old.st_mode))) {
            errno = over == REPLACE_NONE ? EEXIST : S_ISDIR(old.st_mode) ? EISDIR : EINVAL;
            result_ = REPLACE_NO_RENAME;
            return;
        }
        result_ = REPLACE_NO_TEMPORARY;
        if (over == REPLACE_WRITABLE && write_protected(target_.c_str()))
            return;
        temporary_.emplace(target_, exists ? 0600 : mode); // nobody reads more of it than of the old one
        if (temporary_->fd() >= 0 && (!exists || take_after(temporary_->fd(), old)))
            result_ = REPLACE_OK;
    }

    replace_result write(const std::function<int(FILE *)> &write, bool sync)
    {
        if (result_ == REPLACE_OK && !fill(temporary_->fd(), write, sync))
            result_ = REPLACE_NOT_WRITTEN;
        return result_;
    }
    // Whoever calls syncs the file.
    replace_result write(std::string_view text)
    {
        if (result_ == REPLACE_OK && !write_text(temporary_->fd(), text))
            result_ = REPLACE_NOT_WRITTEN;
        return result_;
    }
    replace_result rename() { return temporary_->rename_to(target_, over_) ? REPLACE_OK : REPLACE_NO_RENAME; }

    const std::string &target() const { return target_; }
    int fd() const { return temporary_->fd(); }

private:
    const std::string target_;
    const replace_over over_;
    std::optional<temporary_file> temporary_;
    replace_result result_ = REPLACE_OK;
};

} // namespace

bool write_protected(const char *path)
{
    return faccessat(AT_FDCWD, path, W_OK, AT_EACCESS) != 0 && errno != ENOENT;
}

replace_result replace_file(const char *path, const std::function<int(FILE *)> &write, mode_t mode,
                            replace_over over)
{
    replacement file(path, mode, over);
    if (const replace_result failed = file.write(write, unsynced == 0))
        return failed;
    if (const replace_result failed = file.rename())
        return failed;
    if (unsynced == 0)
        sync_directory_of(file.target());
    return REPLACE_OK;
}

replace_result replace_file(const char *path, std::string_view text, mode_t mode, replace_over over)
{
    return replace_file(
        path, [text](FILE *out) { return write_text(out, text); }, mode, over);
}

replace_unsynced::replace_unsynced() { ++unsynced; }
replace_unsynced::~replace_unsynced() { --unsynced; }

std::string replaced_text(const std::string &path) { return name_beside(path, ".", ".old"); }

replace_result replace_files(const std::map<std::string, std::string> &texts, mode_t mode)
{
    constexpr size_t TOGETHER = 256; // each is open until it has its name
    std::vector<std::string> directories;
    for (auto next = texts.begin(); next != texts.end();) {
        std::deque<replacement> files;
        for (; next != texts.end() && files.size() < TOGETHER; ++next) {
            replacement &file = files.emplace_back(next->first.c_str(), mode, REPLACE_PROTECTED);
            if (const replace_result failed = file.write(next->second))
                return failed;
            sync_file_range(file.fd(), 0, 0, SYNC_FILE_RANGE_WRITE); // the disk begins with it
        }
        std::atomic<int> reason = 0;
        at_once(files.size(), [&](size_t i) {
            if (fsync(files[i].fd()) != 0 && errno != EINVAL)
                reason = errno;
        });
        if (reason) {
            errno = reason;
            return REPLACE_NOT_WRITTEN;
        }
        for (replacement &file : files) {
            // Where a disk has no links, the old text goes at once.
            (void)!link(file.target().c_str(), replaced_text(file.target()).c_str());
            if (const replace_result failed = file.rename())
                return failed;
            directories.push_back(directory_of(file.target()));
        }
    }
    sync_files(directories);
    return REPLACE_OK;
}

int rename_new(const char *from, const char *to)
{
    if (renameat2(AT_FDCWD, from, AT_FDCWD, to, RENAME_NOREPLACE) == 0)
        return 0;
    if (errno != EINVAL) // what network file systems say that cannot promise it
        return -1;
    if (link(from, to) == 0)
        return unlink(from);
    if (errno != EEXIST && access(to, F_OK) != 0) // a folder, or a disk without links
        return rename(from, to);
    errno = EEXIST;
    return -1;
}

void replace_file_abandon()
{
    making.lock(); // for good: no other file begins
    abandoned.request_stop();
}
