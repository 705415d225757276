#pragma once

#include "foundation/lock_mode.h"

#include <cstdio>
#include <functional>
#include <memory>
#include <string>

class clv_lock;

// Results of the file under a settings file. Callers and logs show the numbers.
enum cfg_error : int {
    CFG_OK = 0,
    CFG_LOCKED = 1,       // another holder has the file
    CFG_REFUSED = 2,      // the file did not read, or is not ours: it is never written over
    CFG_NO_FILE = 3,      // made from memory
    CFG_NO_TEMPORARY = 4, // the new text cannot be put beside the file
    CFG_NOT_OPENED = 7,   // cannot be opened for reading
    CFG_NOT_CREATED = 8,  // cannot be created
    CFG_NOT_WRITTEN = 11, // writing failed (a full disk); the old file is untouched
    CFG_NOT_READ = 12,    // its text is damaged
    CFG_NOT_OPEN = 15,
    CFG_NO_READ_RIGHT = 17, // under a lock
    CFG_MISSING = 18,       // under a lock
    CFG_NO_LOCK = 19,       // the lock file cannot be opened or created
    CFG_NO_RENAME = 22,     // the new text could not take the old one's place
};

// Creates an empty file, and only where there is none: another program may be creating it at the same
// moment, and must not lose what it has written. False otherwise; errno says why.
bool cfg_create(const char *path);

// One text file that is read whole, held under its lock, and replaced whole. It knows nothing of the
// text: the owner brings a reader and a writer. Once anything went wrong while opening, every write is
// refused, so that a file that could not be read is never lost.
class cfg
{
public:
    using reader = std::function<int(FILE *)>;        // 0: read
    using writer = std::function<int(std::string &)>; // 0: the whole new text is in the string

    cfg(const char *path, lock_mode lock);
    ~cfg();

    // Takes the lock and reads the file, or creates it empty when there is none.
    cfg_error open(const reader &read);
    cfg_error write_as(const char *path, const writer &write); // another file; the lock stays where it is

    cfg_error error() const { return error_; }
    const std::string &path() const { return path_; }
    std::string file() const; // without its directory

private:
    std::string path_;
    lock_mode mode_;
    const std::unique_ptr<clv_lock> lock_;
    cfg_error error_ = CFG_OK;
    bool open_ = false;
};
