#pragma once

#include "foundation/lock_mode.h"
#include "platform/file_lock.h"

#include <string>

enum clv_lock_error {
    LOCK_ERR_NONE = 0,
    LOCK_ERR_LOCKED = 2, // another holder
    LOCK_ERR_OPEN_LOCK_FILE = 4,
    LOCK_ERR_CREATE_LOCK_FILE = 5,
    LOCK_ERR_NO_FILE = 6, // the guarded file does not exist
    LOCK_ERR_NO_READ = 7, // or may not be read
};

// Keeps two holders from working on the same file at once. The lock lives on "<file>-lock";
// "<file>-lock-ctrl" tells a person who holds it. It is tried once, never waited for, and ends with
// this object or with the process.
class clv_lock
{
public:
    clv_lock_error take(const char *file, lock_mode mode);
    void release(); // removes both files
    ~clv_lock() { release(); }

    bool locked() const { return locked_; }

private:
    clv_lock_error failed(const char *file, clv_lock_error error);

    clv_lock_error last_error_ = LOCK_ERR_NONE;
    file_lock lock_;
    std::string control_;
    bool locked_ = false;
};
