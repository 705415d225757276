#pragma once

#include "naming/name_files.h"
#include "naming/name_mpage_join.h"
#include "naming/name_multi_page_list.h"
#include "naming/name_symtab.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <stop_token>
#include <string>
#include <variant>
#include <vector>

class clv_lex_buf;
struct clv_log;
struct file_list;

// A variable that is still to be declared.
struct name_var {
    std::string name;
    std::variant<int64_t, std::string> value;
};

// A job's naming script: the small program that gives every page its names, paths, index values and
// command lines. It is compiled once (name_compile.h) and then run one function at a time, once a page;
// variables keep their values from run to run. One thread at a time, and a built-in must not run its
// own script again.

// What operations return and `name_script::error` holds. Callers, logs and users see the numbers.
enum name_err : int {
    NAME_ERR_NONE = 0,
    NAME_ERR_NO_FILE = 1,
    NAME_ERR_NO_LEX = 2,
    NAME_ERR_NO_LEX_BUF = 3,
    NAME_ERR_OPEN_FILE = 4,
    NAME_ERR_DUP_SYMBOL = 5,
    NAME_ERR_UNKNOWN_SYMBOL = 6,
    NAME_ERR_WRONG_SYMBOL_TYPE = 7,
    NAME_ERR_SYNTAX_ERR = 8,
    NAME_ERR_MEMORY = 9,
    NAME_ERR_PARSE = 10,
    NAME_ERR_OPEN_SCRIPT = 11,
    NAME_ERR_SCRIPT = 12, // the script did what cannot be done, such as dividing by zero
    NAME_ERR_UNKNOWN = 13,
    NAME_ERR_EXEC_SCRIPT = 14,
    NAME_ERR_UNDEFINED_SYMBOL = 15,
    NAME_ERR_NO_FILE_MEM = 16,
    NAME_ERR_NULL_PTR = 17,
    NAME_ERR_UNKNOWN_FUNCTION = 18,
    NAME_ERR_UNKNOWN_OPCODE = 19,
    NAME_ERR_STACK_UNDERFLOW = 20,
    NAME_ERR_STACK_OVERFLOW = 21,
    NAME_ERR_UNRESOLVED_REFERENZEN = 22,
};

enum name_debug : unsigned { // what is traced on standard output
    NAME_DEBUG_VM = 1,
    NAME_DEBUG_PARSE = 2,
    NAME_DEBUG_CODE = 4,
    NAME_DEBUG_SYMBOLS = 8, // all of them, at the end
    NAME_DEBUG_LEX = 0x10,
    NAME_DEBUG_DATA = 0x20,
    NAME_DEBUG_BUILTIN = 0x40,
    NAME_DEBUG_STACK = 0x80,
};

struct name_instr {
    uint8_t opcode; // name_code.h
    union {
        name_sym *sym;       // a variable, function or literal
        int64_t operand = 0; // an address in the program, or a count
    };
};

// A place on the machine's stack; the result of the last call is another.
struct name_slot {
    name_value value;
    const name_sym *source = nullptr; // the variable or literal it came from: for messages
    std::string own;                  // the text of a function's result; else `value` refers elsewhere
};

struct name_script {
    name_script();
    ~name_script();
    name_script(const name_script &) = delete;
    name_script &operator=(const name_script &) = delete;

    // ---- the machine ----

    name_symtab symtab;
    std::deque<name_sym> data; // literals
    std::vector<name_instr> program;
    std::vector<name_slot> stack;
    name_slot *stack_ptr = nullptr; // the next free place
    name_slot result;               // of the last call
    int error = NAME_ERR_NONE;      // of the compilation or the last run; a built-in ends the run with it
    unsigned sections = 0;          // compiled: 2 exec, 1 init
    unsigned debug_flags = 0;       // name_debug
    name_files files;
    std::stop_token stop;      // ends the programs that the script runs
    std::string process_owner; // theirs (process_options)

    // Gets every message of the compiler, the machine and the built-ins. At first print_err_stdout_func.
    std::function<void(const char *text)> message;
    std::vector<std::string> messages; // kept by the two default functions below

    // ---- the job ----

    std::shared_ptr<file_list> images;
    std::shared_ptr<clv_log> log; // lent by finalize; null: none
    std::string capture_path, cmd_path, job_files_path, job_id, caller_text;
    std::string image_src; // whose info and message files the built-ins write
    int image_pos = 0;     // of the last run
    // Only finalize may let a script write files and run programs. Names that are shown may come from a
    // stranger's job.
    bool writes = false;
    std::set<std::string> left_out; // built-ins that would have; the log has told
    // Only finalize asks the disk that its files go to which names it takes. What was asked, and the answers.
    bool asks_disk = false;
    std::map<std::string, bool> disk_takes;
    bool has_page_indexe = false;
    bool display_image_extensions = true; // a setting of the user's; false: names are shown without

    // ---- what the runs leave for their callers ----

    std::vector<std::string> display_list; // of the last run
    std::vector<std::string> mpage_display_list, file_check_list, path_check_list, path_create_list;
    std::vector<name_multi_page_list> multi_page_lists;
    name_mpage_join pdftk_mpage;
    std::vector<name_mpage_join> pdftk_mpage_lists, mpage_lists;
    std::vector<name_var> info_file_list; // on their way into an info file, by their ids in it
    // New texts of info files, by their paths, where the caller writes them together (replace_files). Else
    // each is written at once.
    std::optional<std::map<std::string, std::string>> info_files;
    bool has_image_msg = false;
    int image_msg_count = 0;
    // What stands in a field of the job, or of the page that came last, and is no number, as the variable is:
    // by that, which is 0.
    std::map<std::string, std::string> unfitting;
};

// Runs a function of the script; null: "exec". The result's number, or -1 when the run could not begin or
// was ended; `error` tells. A fault of the script ends its run, never the program.
int64_t name_exec(name_script &script, const char *function);

// Where the script prints commands for finalize; null when it runs for something else.
FILE *name_finalize_cmds(const name_script &script);

// ---- messages ----

// To the script's message function. A text ends its own line.
[[gnu::format(printf, 2, 3)]] void name_error_printf(name_script &script, const char *format, ...);
// On standard output, when the script is traced with that flag.
[[gnu::format(printf, 3, 4)]] void name_trace(const name_script &script, name_debug flag, const char *format,
                                              ...);

// Message functions for a script whose creator has none: each keeps a copy in `messages`, and writes to
// standard output, or to the log.
void print_err_stdout_func(name_script &script, const char *text);
void print_err_func(name_script &script, const char *text);

// The heading and every kept message, each on its line.
std::string name_get_error_str(const name_script &script, const char *heading);
// The last of them, as one line.
std::string name_get_last_error(const name_script &script);
const char *name_err_str(int code); // "NAME_ERR_PARSE\n"
// The word of an index field's storage class: 1 persistent, 2 local, 3 evolving, else none.
const char *name_get_storage_class_str(int storage_class);
