#pragma once

#include "naming/clv_index_list.h"

#include <map>

// The name functions of a job: what its users wrote to name pages with, as texts such as
// "%04d(page_number)", or as statements of the naming language. They lie in the file "functions" of the job.

constexpr char FUNCTION_LIST[] = "FunctionList"; // their group, in that file and in those exported

clv_index_entry function_new(const std::string &name); // a text function, as the job's script takes it

// Appends those of the file. 0; 1 when there is no such file, 2 when it is damaged.
int function_file_read(clv_index_list &functions, const std::string &path);
// 0, or 1, logged: the old file stays.
int function_file_write(const clv_index_list &functions, const std::string &path);

// What the job's naming script uses, by its name: the file "used-var", written with the script. The result is
// that of function_file_read.
int function_file_read_used(std::map<std::string, int> &used, const std::string &path);
int function_file_add_used(const std::vector<std::string> &names, const std::string &path); // the same result

// What a user may do with a function. Templates lock theirs, and may leave out one or the other.
struct function_rights {
    bool edit, remove;
};
function_rights function_get_locked_flags(const clv_index_entry &function, bool in_use);
