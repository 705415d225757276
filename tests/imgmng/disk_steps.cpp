#include "disk_steps.h"

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>
#include <fcntl.h>
#include <filesystem>
#include <pthread.h>
#include <set>
#include <sys/types.h>
#include <unistd.h>

// The functions below stand in for those of the C library in the whole test program.

namespace
{

struct run {
    std::string folder;
    disk_fault fault;
    int at;
    int &steps;
    std::set<std::string> unsynced; // files, and folders in which a name has changed
    bool syncs = false;             // and has changed nothing since
};
run *now = nullptr;

std::string path_of(int fd)
{
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(fd), error);
}

std::string folder_of(const std::string &path) { return std::filesystem::path(path).parent_path(); }

bool concerns(const std::string &path) { return now && path.starts_with(now->folder); }

// True: this step fails. `fills`: it needs room.
bool step(const std::string &path, bool fills)
{
    if (!concerns(path))
        return false;
    now->syncs = false;
    const int number = ++now->steps;
    if (now->fault == FAULT_END && number == now->at)
        _exit(DISK_ENDED);
    if (!(now->fault == FAULT_STEP && number == now->at) &&
        !(now->fault == FAULT_FULL && number >= now->at && fills))
        return false;
    errno = ENOSPC;
    return true;
}

// One sync after the other is one step: an end or a fault in between leaves the same.
bool sync_step(int fd)
{
    if (now->syncs || !concerns(path_of(fd)))
        return false;
    const bool fails = step(path_of(fd), false);
    now->syncs = true;
    return fails;
}

void changed(const std::string &path)
{
    if (concerns(path))
        now->unsynced.insert(path);
}

void renamed(const std::string &from, const std::string &to)
{
    if (!concerns(to))
        return;
    if (now->unsynced.erase(from))
        now->unsynced.insert(to);
    now->unsynced.insert(folder_of(to));
    if (!to.ends_with("/file-list-log"))
        return;
    for (const std::string &path : now->unsynced) // the commit
        if (path.starts_with(now->folder + "/") && !path.starts_with(now->folder + "/tmp") &&
            !path.starts_with(now->folder + "/file-list")) {
            fprintf(stderr, "%s is not on the disk\n", path.c_str());
            _exit(DISK_UNSYNCED);
        }
}

template <class Function>
Function next(const char *name)
{
    return reinterpret_cast<Function>(dlsym(RTLD_NEXT, name));
}

} // namespace

bool disk_steps_alone = false;

void disk_steps_begin(const std::string &folder, disk_fault fault, int at, int &steps)
{
    now = new run{folder, fault, at, steps, {}};
}

#define REAL(name) static const auto real = next<decltype(&::name)>(#name)

extern "C" {

int pthread_create(pthread_t *thread, const pthread_attr_t *how, void *(*function)(void *),
                   void *data) noexcept
{
    REAL(pthread_create);
    return disk_steps_alone ? EAGAIN : real(thread, how, function, data);
}

int rename(const char *from, const char *to) noexcept
{
    REAL(rename);
    if (now && step(to, false))
        return -1;
    const int result = real(from, to);
    if (now && result == 0)
        renamed(from, to);
    return result;
}

int link(const char *from, const char *to) noexcept
{
    REAL(link);
    if (now && step(to, false))
        return -1;
    const int result = real(from, to);
    if (now && result == 0)
        changed(folder_of(to));
    return result;
}

int unlink(const char *path) noexcept // a full disk does not prevent it
{
    REAL(unlink);
    if (now && now->fault == FAULT_END && access(path, F_OK) == 0)
        step(path, false);
    return real(path);
}

ssize_t write(int fd, const void *data, size_t size)
{
    REAL(write);
    if (now && step(path_of(fd), true))
        return -1;
    if (now)
        changed(path_of(fd));
    return real(fd, data, size);
}

ssize_t pwrite(int fd, const void *data, size_t size, off_t offset)
{
    REAL(pwrite);
    if (now && step(path_of(fd), true))
        return -1;
    if (now)
        changed(path_of(fd));
    return real(fd, data, size, offset);
}

ssize_t copy_file_range(int in, off64_t *from, int out, off64_t *to, size_t size, unsigned flags)
{
    REAL(copy_file_range);
    if (now && step(path_of(out), true))
        return -1;
    if (now)
        changed(path_of(out));
    return real(in, from, out, to, size, flags);
}

int fsync(int fd)
{
    REAL(fsync);
    if (now && sync_step(fd))
        return -1;
    if (now)
        now->unsynced.erase(path_of(fd));
    return real(fd);
}

int fdatasync(int fd)
{
    REAL(fdatasync);
    if (now && sync_step(fd))
        return -1;
    if (now)
        now->unsynced.erase(path_of(fd));
    return real(fd);
}

int syncfs(int fd) noexcept
{
    REAL(syncfs);
    if (now && sync_step(fd))
        return -1;
    if (now)
        now->unsynced.clear();
    return real(fd);
}

int fflush(FILE *file) // the writes that the C library makes by itself
{
    REAL(fflush);
    if (now && file && step(path_of(fileno(file)), true))
        return EOF;
    if (now && file)
        changed(path_of(fileno(file)));
    return real(file);
}
}
