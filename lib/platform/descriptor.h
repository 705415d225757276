#pragma once

#include <cerrno>
#include <unistd.h>

// An open file descriptor that closes itself, with errno left as it was.
struct descriptor {
    int fd;

    explicit descriptor(int opened) : fd(opened) {}
    ~descriptor()
    {
        int error = errno;
        if (fd >= 0)
            close(fd);
        errno = error;
    }
    descriptor(const descriptor &) = delete;
    descriptor &operator=(const descriptor &) = delete;
};
