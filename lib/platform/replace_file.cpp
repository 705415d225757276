#include "platform/replace_file.h"

#include <cerrno>
#include <climits>
#include <cstdlib>
#include <fcntl.h>
#include <memory>
#include <string>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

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

std::string directory_of(const std::string &path)
{
    size_t slash = path.rfind('/');
    return slash == std::string::npos ? "." : path.substr(0, slash + 1);
}

// The temporary file, locked and empty. The lock makes a second writer wait until the first has
// renamed its file; what it then holds is no longer the file of that name, so it starts over.
int open_temporary(const std::string &path, mode_t mode)
{
    for (;;) {
        int fd = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, mode);
        if (fd < 0)
            return -1;
        while (flock(fd, LOCK_EX) != 0 && errno == EINTR) {
        }
        struct stat mine, named;
        if (fstat(fd, &mine) == 0 && stat(path.c_str(), &named) == 0 && mine.st_ino == named.st_ino &&
            mine.st_dev == named.st_dev) {
            if (ftruncate(fd, 0) == 0)
                return fd;
            int error = errno;
            close(fd);
            errno = error;
            return -1;
        }
        close(fd);
    }
}

// The rename is only on disk for certain once the directory is.
void sync_directory(const std::string &path)
{
    int fd = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (fd >= 0) {
        fsync(fd);
        close(fd);
    }
}

} // namespace

replace_result replace_file(const char *path, const std::function<int(FILE *)> &write, mode_t mode)
{
    const std::string target = follow_link(path);
    const std::string temporary = target + ".tmp";

    struct stat old;
    bool exists = stat(target.c_str(), &old) == 0;
    if (exists && S_ISDIR(old.st_mode)) {
        errno = EISDIR;
        return REPLACE_NO_RENAME;
    }
    int fd = open_temporary(temporary, mode);
    if (fd < 0)
        return REPLACE_NO_TEMPORARY;
    auto give_up = [&](replace_result result, int error) {
        unlink(temporary.c_str());
        errno = error;
        return result;
    };
    if (exists && fchmod(fd, old.st_mode & 07777) != 0) {
        int error = errno;
        close(fd);
        return give_up(REPLACE_NO_TEMPORARY, error);
    }
    // The lock belongs to the open file, so a second descriptor keeps it until after the rename.
    int lock = fcntl(fd, F_DUPFD_CLOEXEC, 0);
    FILE *stream = fdopen(fd, "w+");
    if (!stream || lock < 0) {
        int error = errno;
        stream ? fclose(stream) : close(fd);
        if (lock >= 0)
            close(lock);
        return give_up(REPLACE_NO_TEMPORARY, error);
    }

    errno = 0;
    bool written = write(stream) == 0 && fflush(stream) == 0 && !ferror(stream) && fsync(fd) == 0;
    int error = errno;
    if (fclose(stream) != 0 && written) {
        written = false;
        error = errno;
    }
    replace_result result = REPLACE_OK;
    if (!written)
        result = give_up(REPLACE_NOT_WRITTEN, error ? error : EIO);
    else if (rename(temporary.c_str(), target.c_str()) != 0)
        result = give_up(REPLACE_NO_RENAME, errno);
    else
        sync_directory(directory_of(target));
    error = errno;
    close(lock);
    errno = error;
    return result;
}

replace_result replace_file(const char *path, std::string_view text, mode_t mode)
{
    return replace_file(
        path, [text](FILE *out) { return fwrite(text.data(), 1, text.size(), out) == text.size() ? 0 : 1; },
        mode);
}
