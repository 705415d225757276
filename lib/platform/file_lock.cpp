#include "platform/file_lock.h"

#include "platform/share_with_group.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

static bool is_without_locks(int error)
{
    return error == ENOLCK || error == EOPNOTSUPP || error == ENOSYS || error == EINVAL;
}

bool file_lock_wait(int fd)
{
    int result;
    while ((result = flock(fd, LOCK_EX)) != 0 && errno == EINTR) {
    }
    return result == 0;
}

file_lock::result file_lock::take(const std::string &path)
{
    release();
    for (;;) {
        bool created = false;
        int fd = open(path.c_str(), O_RDWR | O_CLOEXEC);
        if (fd < 0 && errno == EACCES) // left behind by another user, whose program crashed
            fd = open(path.c_str(), O_RDONLY | O_CLOEXEC);
        if (fd < 0 && errno == ENOENT) {
            fd = make_file(path, O_RDWR | O_NOFOLLOW);
            created = true;
        }
        if (fd < 0)
            return created ? CANNOT_CREATE : CANNOT_OPEN;
        if (flock(fd, LOCK_EX | LOCK_NB) != 0) {
            const int error = errno;
            close(fd);
            if (created && is_without_locks(error))
                unlink(path.c_str()); // it would say nothing to anybody
            errno = error;
            return error == EWOULDBLOCK ? HELD_BY_ANOTHER : is_without_locks(error) ? NO_LOCKS : CANNOT_OPEN;
        }
        // The holder before us may have removed the file between our open and our lock: then we hold
        // a file that no one else will ever meet, and start over.
        struct stat mine, named;
        if (fstat(fd, &mine) == 0 && stat(path.c_str(), &named) == 0 && mine.st_ino == named.st_ino &&
            mine.st_dev == named.st_dev) {
            fd_ = fd;
            path_ = path;
            return LOCKED;
        }
        close(fd);
    }
}

void file_lock::release()
{
    if (fd_ < 0)
        return;
    unlink(path_.c_str());
    close(fd_);
    fd_ = -1;
}
