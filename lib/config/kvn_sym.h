#pragma once

#include "foundation/clv_lock.h"
#include "foundation/clv_sym_file.h"

#include <memory>
#include <string>

enum kvn_sym_error {
    KVN_SYM_OK = 0,
    KVN_SYM_LOCKED = 2,
    KVN_SYM_OPEN_LOCK_FILE = 4,
    KVN_SYM_CREATE_LOCK_FILE = 5,
    KVN_SYM_NO_FILE = 6,
    KVN_SYM_NO_READ = 7,
};

// A symbol file as the programs use it: its values expanded on reading, and other processes kept out
// while it is open with a lock. The environment's variables, job pointer files and saved settings are
// such files.
struct kvn_sym {
    std::string file; // where kvn_sym_write goes; empty: made in memory
    clv_lock lock;
    int error = KVN_SYM_OK; // why the file was not read
    clv_sym_file table;
};

// Null without a name. The handle also comes back when the lock was refused: look at its error. A file
// that does not exist gives an empty table, and is created by the first write.
std::shared_ptr<kvn_sym> kvn_sym_open(const char *file, lock_mode mode);

std::string kvn_sym_get(const kvn_sym &handle, const char *name); // expanded; empty: none
int kvn_sym_set(kvn_sym &handle, clv_sym_type type, const char *name, const char *value);
int kvn_sym_volatile_set(kvn_sym &handle, clv_sym_type type, const char *name, const char *value);
// As clv_sym_file_write. 6 also when the file was not read: it is never written over.
int kvn_sym_write(kvn_sym &handle);
