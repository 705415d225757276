#pragma once

#include <string>

// Waits for the exclusive lock on an open file, which goes when the file is closed. False: the file system
// knows no locks.
bool file_lock_wait(int fd);

// An exclusive lock on a lock file, held between processes and between two holders of one process. The
// system drops it with the holder's process, so the file's mere existence says nothing.
class file_lock
{
public:
    enum result { LOCKED, HELD_BY_ANOTHER, CANNOT_OPEN, CANNOT_CREATE, NO_LOCKS };

    file_lock() = default;
    ~file_lock() { release(); }
    file_lock(const file_lock &) = delete;
    file_lock &operator=(const file_lock &) = delete;

    // One attempt, never a wait. CANNOT_OPEN: the lock file exists and is closed to us. NO_LOCKS: its file
    // system, such as that of a network disk, knows none.
    result take(const std::string &path);
    // The same with a file that is there, in the place of a lock file: whoever is killed leaves nothing
    // behind.
    result take_itself(const std::string &path);
    // Removes the lock file and lets go, in this order, so that nobody locks a file about to vanish.
    void release();
    bool held() const { return fd_ >= 0; }

private:
    int fd_ = -1;
    std::string path_; // of the lock file; empty: there is none
};
