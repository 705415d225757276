#include "platform/replace_file.h"

#include "platform/descriptor.h"
#include "platform/file_lock.h"
#include "platform/sync_files.h"

#include <cstdlib>
#include <deque>
#include <fcntl.h>
#include <memory>
#include <optional>
#include <string>
#include <sys/stat.h>

namespace
{

std::string follow_link(const char *path)
{
    struct stat status;
    if (lstat(path, &status) != 0 || !S_ISLNK(status.st_mode))
        return path;
    std::unique_ptr<char, decltype(&free)> target(realpath(path, nullptr), free);
    return target ? target.get() : path;
}

// Hidden, so that it is never the name of a page.
std::string beside(const std::string &target, const char *extension)
{
    const size_t name = target.rfind('/') + 1;
    return target.substr(0, name) + '.' + target.substr(name) + extension;
}

// What lies there is a leftover, and is emptied.
std::string temporary_of(const std::string &target) { return beside(target, ".tmp"); }

bool same_file(const struct stat &a, const struct stat &b)
{
    return a.st_ino == b.st_ino && a.st_dev == b.st_dev;
}

// The file beside the target, locked and empty, and gone again unless it took the target's place. The
// lock makes a second writer wait until the first is done.
class temporary_file
{
public:
    temporary_file(std::string path, mode_t mode) : path_(std::move(path)), file_(-1)
    {
        for (;;) {
            descriptor opened(open(path_.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, mode));
            if (opened.fd < 0)
                return;
            file_lock_wait(opened.fd);
            // The writer before us has renamed or removed the file that we waited for: start over.
            struct stat mine, named;
            if (fstat(opened.fd, &mine) == 0 && stat(path_.c_str(), &named) == 0 && same_file(mine, named)) {
                std::swap(file_.fd, opened.fd);
                return;
            }
        }
    }
    ~temporary_file()
    {
        int error = errno;
        if (file_.fd >= 0 && !renamed_)
            unlink(path_.c_str());
        errno = error;
    }

    int fd() const { return file_.fd; }
    bool rename_to(const std::string &target)
    {
        renamed_ = rename(path_.c_str(), target.c_str()) == 0;
        return renamed_;
    }

private:
    std::string path_;
    descriptor file_;
    bool renamed_ = false;
};

// Gives the file the owner and the permissions of the one that it will replace. Root writes other people's
// files too, and members of a group each other's: nobody may be locked out by that.
bool take_after(int fd, const struct stat &old)
{
    if (fchown(fd, old.st_uid, old.st_gid) != 0)
        (void)!fchown(fd, static_cast<uid_t>(-1), old.st_gid);
    return fchmod(fd, old.st_mode & 07777) == 0;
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

// A file's new text on its way.
class replacement
{
public:
    replacement(const char *path, mode_t mode) : target_(follow_link(path))
    {
        struct stat old;
        const bool exists = stat(target_.c_str(), &old) == 0;
        // What is no file stays what it is: a rename over /dev/null would work, and be its end.
        if (exists && !S_ISREG(old.st_mode)) {
            errno = S_ISDIR(old.st_mode) ? EISDIR : EINVAL;
            result_ = REPLACE_NO_RENAME;
            return;
        }
        temporary_.emplace(temporary_of(target_), mode);
        if (temporary_->fd() < 0 || ftruncate(temporary_->fd(), 0) != 0 ||
            (exists && !take_after(temporary_->fd(), old)))
            result_ = REPLACE_NO_TEMPORARY;
    }

    replace_result write(const std::function<int(FILE *)> &write, bool sync)
    {
        if (result_ == REPLACE_OK && !fill(temporary_->fd(), write, sync))
            result_ = REPLACE_NOT_WRITTEN;
        return result_;
    }
    replace_result rename() { return temporary_->rename_to(target_) ? REPLACE_OK : REPLACE_NO_RENAME; }

    const std::string &target() const { return target_; }
    std::string temporary() const { return temporary_of(target_); }

private:
    const std::string target_;
    std::optional<temporary_file> temporary_;
    replace_result result_ = REPLACE_OK;
};

} // namespace

replace_result replace_file(const char *path, const std::function<int(FILE *)> &write, mode_t mode)
{
    replacement file(path, mode);
    if (const replace_result failed = file.write(write, true))
        return failed;
    if (const replace_result failed = file.rename())
        return failed;
    sync_directory_of(file.target());
    return REPLACE_OK;
}

replace_result replace_file(const char *path, std::string_view text, mode_t mode)
{
    return replace_file(
        path, [text](FILE *out) { return write_text(out, text); }, mode);
}

std::string replaced_text(const std::string &path) { return beside(path, ".old"); }

replace_result replace_files(const std::map<std::string, std::string> &texts, mode_t mode)
{
    constexpr size_t TOGETHER = 256; // each is open until it has its name
    std::vector<std::string> directories;
    for (auto next = texts.begin(); next != texts.end();) {
        std::deque<replacement> files;
        std::vector<std::string> paths;
        for (; next != texts.end() && files.size() < TOGETHER; ++next) {
            replacement &file = files.emplace_back(next->first.c_str(), mode);
            const std::string &text = next->second;
            if (const replace_result failed =
                    file.write([&text](FILE *out) { return write_text(out, text); }, false))
                return failed;
            paths.push_back(file.temporary());
        }
        if (!sync_files(paths))
            return REPLACE_NOT_WRITTEN;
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
