#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

enum clv_sym_type : int { SYM_VOID, SYM_PATH, SYM_IP, SYM_STRING, SYM_BOOL, SYM_INT };

struct clv_sym {
    clv_sym_type type;
    std::string name;
    std::string value;      // empty: none
    bool persistent = true; // volatile ones are never written
};

// The table behind every symbol file: typed entries in their order, names unique without regard to
// case. An entry keeps the type that it was created with.
struct clv_sym_file {
    int version = 0; // of the file that was read
    std::vector<clv_sym> entries;
};

// 0; 4 when the entry has another type (it keeps its value).
int clv_sym_file_update(clv_sym_file &table, clv_sym_type type, const char *name, const char *value);
// 0; 1 when there is an entry of that name already.
int clv_sym_file_insert(clv_sym_file &table, clv_sym_type type, const char *name, const char *value);
int clv_sym_file_volatile_insert(clv_sym_file &table, clv_sym_type type, const char *name, const char *value);
const clv_sym *clv_sym_file_select(const clv_sym_file &table, std::string_view name); // null: none

// Applies the file's entries. False when there is no such file; a damaged line keeps what came before.
bool clv_sym_file_read(clv_sym_file &table, const char *path);
// 0; 5 the file cannot be created, 6 not written: the old file stays whole. No path: standard output.
int clv_sym_file_write(const clv_sym_file &table, const char *path);
std::string clv_sym_file_print(const clv_sym_file &table); // a listing, volatile entries included

// "$(HOME)/x" with every name of the table replaced by its value, and those in the value too. A name
// that is not there stays as written. Nothing for a malformed reference.
std::optional<std::string> clv_path_comp(const clv_sym_file &symbols, const char *text);
