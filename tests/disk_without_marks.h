#pragma once

#include <cerrno>
#include <sys/syscall.h>
#include <sys/types.h>
#include <unistd.h>

// A disk that keeps no attributes of files, such as a stick or many a network drive. For one source file of a
// test program.
inline bool keeps_no_marks = false;

extern "C" int setxattr(const char *path, const char *name, const void *value, size_t size,
                        int flags) noexcept
{
    if (!keeps_no_marks)
        return static_cast<int>(syscall(SYS_setxattr, path, name, value, size, flags));
    errno = ENOTSUP;
    return -1;
}

extern "C" ssize_t getxattr(const char *path, const char *name, void *value, size_t size) noexcept
{
    if (!keeps_no_marks)
        return syscall(SYS_getxattr, path, name, value, size);
    errno = ENOTSUP;
    return -1;
}
