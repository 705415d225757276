#include "platform/replace_file.h"

#include "platform/descriptor.h"

#include <cstdlib>
#include <fcntl.h>
#include <memory>
#include <string>
#include <sys/file.h>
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

// Hidden, so that it is never the name of a page: what lies there is a leftover, and is emptied.
std::string temporary_of(const std::string &target)
{
    const size_t name = target.rfind('/') + 1;
    return target.substr(0, name) + '.' + target.substr(name) + ".tmp";
}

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
            while (flock(opened.fd, LOCK_EX) != 0 && errno == EINTR) {
            }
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

// True when all that `write` wrote is on the disk.
bool fill(int fd, const std::function<int(FILE *)> &write)
{
    // The stream closes a descriptor of its own: the lock belongs to the other one.
    descriptor own(fcntl(fd, F_DUPFD_CLOEXEC, 0));
    std::unique_ptr<FILE, int (*)(FILE *)> stream(own.fd < 0 ? nullptr : fdopen(own.fd, "w+"), fclose);
    if (!stream)
        return false;
    own.fd = -1;
    errno = 0;
    if (write(stream.get()) == 0 && fflush(stream.get()) == 0 && !ferror(stream.get()) && fsync(fd) == 0 &&
        fclose(stream.release()) == 0)
        return true;
    int error = errno;
    stream.reset();
    errno = error ? error : EIO;
    return false;
}

// A rename is only on the disk for certain once its directory is.
void sync_directory_of(const std::string &path)
{
    size_t slash = path.rfind('/');
    std::string directory = slash == std::string::npos ? "." : path.substr(0, slash + 1);
    descriptor opened(open(directory.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (opened.fd >= 0)
        fsync(opened.fd);
}

} // namespace

replace_result replace_file(const char *path, const std::function<int(FILE *)> &write, mode_t mode)
{
    const std::string target = follow_link(path);
    struct stat old;
    bool exists = stat(target.c_str(), &old) == 0;
    // What is no file stays what it is: a rename over /dev/null would work, and be its end.
    if (exists && !S_ISREG(old.st_mode)) {
        errno = S_ISDIR(old.st_mode) ? EISDIR : EINVAL;
        return REPLACE_NO_RENAME;
    }
    temporary_file temporary(temporary_of(target), mode);
    if (temporary.fd() < 0 || ftruncate(temporary.fd(), 0) != 0 ||
        (exists && !take_after(temporary.fd(), old)))
        return REPLACE_NO_TEMPORARY;
    if (!fill(temporary.fd(), write))
        return REPLACE_NOT_WRITTEN;
    if (!temporary.rename_to(target))
        return REPLACE_NO_RENAME;
    sync_directory_of(target);
    return REPLACE_OK;
}

replace_result replace_file(const char *path, std::string_view text, mode_t mode)
{
    return replace_file(
        path, [text](FILE *out) { return fwrite(text.data(), 1, text.size(), out) == text.size() ? 0 : 1; },
        mode);
}
