#pragma once

#include <cerrno>
#include <sys/file.h>
#include <sys/syscall.h>
#include <unistd.h>

// A network disk that was mounted without locks. For one source file of a test program.
inline bool has_no_locks = false;

extern "C" int flock(int fd, int operation) noexcept
{
    if (!has_no_locks)
        return static_cast<int>(syscall(SYS_flock, fd, operation));
    errno = ENOLCK;
    return -1;
}
