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

// Not so once somebody has removed or replaced it.
static bool is_named(int fd, const std::string &path)
{
    struct stat its, named;
    return fstat(fd, &its) == 0 && stat(path.c_str(), &named) == 0 && its.st_ino == named.st_ino &&
           its.st_dev == named.st_dev;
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
        if (is_named(fd, path)) {
            fd_ = fd;
            path_ = path;
            return LOCKED;
        }
        close(fd);
    }
}

file_lock::result file_lock::take_itself(const std::string &path)
{
    release();
    for (const int flags : {O_RDONLY, O_RDWR}) { // the latter for network disks: watchers would see a change
        const int fd = open(path.c_str(), flags | O_NONBLOCK | O_CLOEXEC);
        if (fd < 0)
            return CANNOT_OPEN;
        const int error = flock(fd, LOCK_EX | LOCK_NB) == 0 ? 0 : errno;
        if (!error && is_named(fd, path)) {
            fd_ = fd;
            path_.clear();
            return LOCKED;
        }
        close(fd);
        if (!error || error == EWOULDBLOCK)
            return HELD_BY_ANOTHER;
        if (error != EBADF)
            break;
    }
    return NO_LOCKS;
}

void file_lock::release()
{
    if (fd_ < 0)
        return;
    if (!path_.empty())
        unlink(path_.c_str());
    close(fd_);
    fd_ = -1;
}
