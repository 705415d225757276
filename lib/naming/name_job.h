#pragma once

#include "naming/name_script.h"

#include <string_view>

// The life of a job's script: made from its file, given the job's values, and run for page after page.

using name_message = std::function<void(const char *text)>;

// With the predefined variables, the built-in functions and this machine's global symbols. Always gives a
// script: whether it was compiled is in its `error`. Without a message function, messages go to the log.
std::shared_ptr<name_script> name_new_from_file(const char *path, name_message message = {},
                                                unsigned debug_flags = 0);
// With the built-in functions only. Null when it does not compile.
std::shared_ptr<name_script> name_new_from_mem(std::string_view source, name_message message = {},
                                               unsigned debug_flags = 0);

// Every job's script has a variable or a built-in function of that name: with a function of its own so called
// it would not compile.
bool name_check_predefined(std::string_view name);
// Whether a field can have that name: else no name of a file could have its value.
bool name_can_be_field(std::string_view name, name_type type);

// The job that a script belongs to; null where there is none.
struct name_job {
    const char *project = nullptr;
    const char *capture_path = nullptr; // the job's directory, whose files give the script its values
    const char *caller_text = nullptr;  // kept for the caller
    bool writes = false;                // name_script::writes
    bool asks_disk = false;             // name_script::asks_disk
};

// Compiles the script, loads the job's values into it and runs its function "init_script", if it has one.
// NAME_ERR_SCRIPT when it does not compile: the script comes back all the same, with its messages.
struct name_init_result {
    int error;
    std::shared_ptr<name_script> script;
};
name_init_result name_init_script(const char *path, const name_job &job, name_message message = {});

// What a page is to the script: each becomes the variable of its name.
struct name_page {
    int image_pos = 0; // from 0
    int images = 0;    // in the job
    // A page on its own also sets these; else the variables keep their values.
    bool has_split = false;
    int split_page = 0, split_count = 0, split_group = 0;
    const char *user_name = nullptr; // null: keeps its value
};

struct name_page_result {
    int error; // NAME_ERR_EXEC_SCRIPT when the run failed; NAME_ERR_UNDEFINED_SYMBOL without image_name
    std::string image_name;
};
name_page_result name_exec_script(name_script &script, const char *function, const name_page &page = {});

// The first name that the last run put on show, or that any run did for a file of several pages. Without one:
// `otherwise`, or a text that says so.
std::string name_get_first_display_name(const name_script *script, const char *otherwise = nullptr);
std::string name_get_first_mpage_display_name(const name_script *script, const char *otherwise = nullptr);
