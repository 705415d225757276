// A library that is loaded before all others, and ends the program at its n-th step on the disk, or lets that
// step fail. KVN_END_AT=n; KVN_FAIL_AT=n, as on a full disk. A step counts from the first one on that a path
// below KVN_STEPS_IN takes part in, so that the start of the program plays no role.

#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/types.h>
#include <unistd.h>

namespace
{

long number(const char *name)
{
    const char *text = getenv(name);
    return text ? atol(text) : 0;
}

bool concerns(const char *path)
{
    static const char *folder = getenv("KVN_STEPS_IN");
    return folder && path && strncmp(path, folder, strlen(folder)) == 0;
}

bool concerns(int fd)
{
    char link[64], path[4096];
    snprintf(link, sizeof link, "/proc/self/fd/%d", fd);
    const ssize_t length = readlink(link, path, sizeof path - 1);
    path[length < 0 ? 0 : length] = 0;
    return concerns(path);
}

// True: this step fails.
template <class Where>
bool step(Where where)
{
    static const long end_at = number("KVN_END_AT"), fail_at = number("KVN_FAIL_AT");
    static long steps = 0;
    if (!concerns(where))
        return false;
    ++steps;
    if (steps == end_at)
        _exit(77);
    if (steps != fail_at)
        return false;
    errno = ENOSPC;
    return true;
}

template <class Function>
Function next(const char *name)
{
    return reinterpret_cast<Function>(dlsym(RTLD_NEXT, name));
}

} // namespace

#define REAL(name) static const auto real = next<decltype(&::name)>(#name)

extern "C" {

int rename(const char *from, const char *to) noexcept
{
    REAL(rename);
    return step(to) ? -1 : real(from, to);
}

int link(const char *from, const char *to) noexcept
{
    REAL(link);
    return step(to) ? -1 : real(from, to);
}

int unlink(const char *path) noexcept // a full disk does not prevent it
{
    REAL(unlink);
    static const bool ends = number("KVN_END_AT") > 0;
    return ends && access(path, F_OK) == 0 && step(path) ? -1 : real(path);
}

ssize_t write(int fd, const void *data, size_t size)
{
    REAL(write);
    return step(fd) ? -1 : real(fd, data, size);
}

ssize_t copy_file_range(int in, off64_t *from, int out, off64_t *to, size_t size, unsigned flags)
{
    REAL(copy_file_range);
    return step(out) ? -1 : real(in, from, out, to, size, flags);
}

int fsync(int fd)
{
    REAL(fsync);
    return step(fd) ? -1 : real(fd);
}

int fdatasync(int fd)
{
    REAL(fdatasync);
    return step(fd) ? -1 : real(fd);
}

int syncfs(int fd) noexcept
{
    REAL(syncfs);
    return step(fd) ? -1 : real(fd);
}

int fflush(FILE *file) // the writes that the C library makes by itself
{
    REAL(fflush);
    return file && step(fileno(file)) ? EOF : real(file);
}
}
