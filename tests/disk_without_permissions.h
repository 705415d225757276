#pragma once

#include <cerrno>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/types.h>
#include <unistd.h>

// A share that was opened in the file manager: all files have the permissions that it gives them. For one
// source file of a test program.
inline bool is_share = false;

extern "C" int fchmod(int fd, mode_t mode) noexcept
{
    if (!is_share)
        return static_cast<int>(syscall(SYS_fchmod, fd, mode));
    errno = EPERM;
    return -1;
}
