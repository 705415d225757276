/*
 * Counts the calls that change or sync something below one folder, and makes a chosen one end the
 * program or fail. The functions at the end hide those of the C library: once disk_steps_begin has
 * set `now`, the counted ones ask step or sync_step first, note what is unsynced or synced, and
 * pass the call on. That record serves two checks: a page list must not be renamed into place
 * before its files are synced, and with FAULT_POWER the synced state is written out before each
 * step. `turn` guards this shared state.
 */
#include "disk_steps.h"

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <mutex>
#include <pthread.h>
#include <set>
#include <sys/stat.h>
#include <sys/types.h>
#include <unistd.h>

// The functions below stand in for those of the C library in the whole test program.

namespace
{

std::string folder_of(const std::string &path) { return std::filesystem::path(path).parent_path(); }

// Each file and folder as it was when it was last synced. With it, disks keep the folders that it is in.
class synced_files
{
public:
    // Files are known by inode number, so synced text stays with a file that is renamed. A file's
    // own name is not noted here, only those of the folders above it: syncing job/cmd/0000/0002
    // notes 0000 in cmd and cmd in job, while 0002 is noted when 0000 is synced.
    void take(const std::string &path)
    {
        struct stat its;
        if (stat(path.c_str(), &its) != 0)
            return;
        const auto [found, is_new] = all_.try_emplace(its.st_ino);
        if (is_new) // as long as it is open, no other file gets its number
            (void)!open(path.c_str(), O_PATH | O_CLOEXEC);
        const bool is_folder = S_ISDIR(its.st_mode);
        if (is_folder) {
            // Names that have gone since the last sync of this folder must not come back in the
            // next image.
            found->second.names.clear();
            for (const auto &entry : std::filesystem::directory_iterator(path))
                add(its.st_ino, entry.path());
        } else {
            std::ifstream file(path, std::ios::binary);
            found->second.text.assign(std::istreambuf_iterator(file), {});
        }
        for (std::string folder = is_folder ? path : folder_of(path); folder.size() > top_.size();
             folder = folder_of(folder))
            if (stat(folder_of(folder).c_str(), &its) == 0)
                add(its.st_ino, folder);
    }
    void take_all(const std::string &folder)
    {
        top_ = folder;
        take(folder);
        for (const auto &entry : std::filesystem::recursive_directory_iterator(folder))
            take(entry.path());
    }
    // What was never synced is empty.
    void write(ino_t folder, const std::string &to) const
    {
        std::filesystem::create_directories(to);
        const auto found = all_.find(folder);
        if (found == all_.end())
            return;
        for (const auto &[name, its] : found->second.names)
            if (its.is_folder)
                write(its.number, to + '/' + name);
            else if (const auto file = all_.find(its.number); file != all_.end())
                std::ofstream(to + '/' + name, std::ios::binary) << file->second.text;
            else
                std::ofstream(to + '/' + name);
    }

private:
    struct named {
        ino_t number;
        bool is_folder;
    };
    struct synced {
        std::string text;
        std::map<std::string, named> names;
    };
    void add(ino_t folder, const std::filesystem::path &path)
    {
        struct stat its;
        if (stat(path.c_str(), &its) == 0)
            all_[folder].names[path.filename()] = {its.st_ino, S_ISDIR(its.st_mode)};
    }

    std::string top_;
    std::map<ino_t, synced> all_;
};

struct run {
    std::string folder;
    disk_fault fault;
    int at;
    // The caller's counter, raised at each step; it has to live as long as steps are counted.
    int &steps;
    std::set<std::string> unsynced; // files, and folders in which a name has changed
    bool syncs = false;             // and has changed nothing since
    synced_files disk = {};         // for FAULT_POWER
};
run *now = nullptr;
// Recursive, as sync_step calls step while it holds the lock.
std::recursive_mutex turn; // threads sync files at once

std::string path_of(int fd)
{
    std::error_code error;
    // On an error the path is empty, and so it lies in no watched folder.
    return std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(fd), error);
}

// Compares text: a path counts only if it is spelled with the same beginning as the folder.
bool concerns(const std::string &path) { return now && path.starts_with(now->folder); }

// True: this step fails. `fills`: it needs room.
bool step(const std::string &path, bool fills)
{
    const std::lock_guard lock(turn);
    if (!concerns(path))
        return false;
    now->syncs = false;
    const int number = ++now->steps;
    struct stat folder;
    // Written before the step is done: image 1 holds what was synced before the first step.
    if (now->fault == FAULT_POWER && stat(now->folder.c_str(), &folder) == 0)
        now->disk.write(folder.st_ino, disk_after_power(now->folder, number));
    // No buffer is flushed and no destructor runs, as with a kill.
    if (now->fault == FAULT_END && number == now->at)
        _exit(DISK_ENDED);
    // With `at` 5, FAULT_STEP fails step 5 alone, whatever it does; FAULT_FULL lets a rename at
    // step 6 pass but fails a write at step 7.
    if (!(now->fault == FAULT_STEP && number == now->at) &&
        !(now->fault == FAULT_FULL && number >= now->at && fills))
        return false;
    errno = ENOSPC;
    return true;
}

// One sync after the other is one step: an end or a fault in between leaves the same.
bool sync_step(int fd)
{
    const std::lock_guard lock(turn);
    if (now->syncs || !concerns(path_of(fd)))
        return false;
    const bool fails = step(path_of(fd), false);
    // Set after step, which clears it. A write, fsync, fdatasync and rename are thus steps 1, 2,
    // none and 3.
    now->syncs = true;
    return fails;
}

void synced(int fd)
{
    const std::lock_guard lock(turn);
    const std::string path = path_of(fd);
    now->unsynced.erase(path);
    if (now->fault == FAULT_POWER && concerns(path))
        now->disk.take(path);
}

void changed(const std::string &path)
{
    const std::lock_guard lock(turn);
    if (concerns(path))
        now->unsynced.insert(path);
}

void renamed(const std::string &from, const std::string &to)
{
    const std::lock_guard lock(turn);
    if (!concerns(to))
        return;
    // What was not synced under the old name is not synced under the new one either.
    if (now->unsynced.erase(from))
        now->unsynced.insert(to);
    now->unsynced.insert(folder_of(to));
    if (!to.ends_with("/file-list-log") || now->fault == FAULT_POWER)
        return;
    // The slash leaves out the folder itself, which this very rename has marked if the list lies
    // directly in it.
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
    // RTLD_NEXT finds the definition behind this one, that of the C library; a plain call would
    // come back here.
    return reinterpret_cast<Function>(dlsym(RTLD_NEXT, name));
}

} // namespace

bool disk_steps_alone = false;

std::string disk_after_power(const std::string &folder, int step)
{
    // Beside the folder, not in it, so that writing the images counts no steps.
    return folder_of(folder) + "/after-power/" + std::to_string(step);
}

void disk_steps_begin(const std::string &folder, disk_fault fault, int at, int &steps)
{
    run *const made = new run{folder, fault, at, steps, {}};
    if (fault == FAULT_POWER)
        made->disk.take_all(folder);
    // Set last, so that the first look at the disk is complete when calls begin to count. Nothing
    // sets it back: counting lasts until the process ends.
    now = made;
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
    // Only the target decides whether it counts. A failing step leaves both names as they were.
    if (now && step(to, false))
        return -1;
    const std::lock_guard lock(turn); // no folder is read meanwhile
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
    const std::lock_guard lock(turn); // no folder is read meanwhile
    const int result = real(from, to);
    if (now && result == 0)
        changed(folder_of(to));
    return result;
}

int unlink(const char *path) noexcept // a full disk does not prevent it
{
    REAL(unlink);
    // Counted only with FAULT_END, and only if there is something to delete, so step numbers of
    // that fault need not match those of the others.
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
    // Noted before the real call: reading the file gives the written data, synced or not.
    if (now)
        synced(fd);
    return real(fd);
}

int fdatasync(int fd)
{
    REAL(fdatasync);
    if (now && sync_step(fd))
        return -1;
    if (now)
        synced(fd);
    return real(fd);
}

int syncfs(int fd) noexcept
{
    REAL(syncfs);
    if (now && sync_step(fd))
        return -1;
    const std::lock_guard lock(turn);
    if (now)
        now->unsynced.clear();
    if (now && now->fault == FAULT_POWER)
        now->disk.take_all(now->folder);
    return real(fd);
}

int fflush(FILE *file) // the writes that the C library makes by itself
{
    REAL(fflush);
    // A null `file`, which flushes all streams, is passed on uncounted. A stream counts even if
    // its buffer is empty.
    if (now && file && step(path_of(fileno(file)), true))
        return EOF;
    if (now && file)
        changed(path_of(fileno(file)));
    return real(file);
}
}
