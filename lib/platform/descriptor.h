#pragma once

#include <unistd.h>

// An open file descriptor that closes with its owner; below 0: none.
struct descriptor {
    int fd;
    explicit descriptor(int opened) : fd(opened) {}
    ~descriptor()
    {
        if (fd >= 0)
            close(fd);
    }
    descriptor(const descriptor &) = delete;
    descriptor &operator=(const descriptor &) = delete;
};
