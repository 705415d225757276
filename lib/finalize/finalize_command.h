#pragma once

#include "finalize/finalize_cmd_file.h"
#include "foundation/clv_lex.h"

#include <string>
#include <vector>

// The commands of a command file as the executor reads them.

// What "call", "callpf", "callext" and "call_builtin" say of a program.
struct finalize_call {
    std::vector<std::string> arguments; // the program first
    std::vector<std::string> outputs;   // the last one counts as "the" output
    std::string source, source_copy;    // a copy to make before the run, and to delete after it
    std::string parameter_file, content;
    std::string log_file, test_regex, debug;
    int version = 0;
    int retry = 0;
    bool no_dst_check = false;
    bool delete_dst = true;
    bool check_len = true;
    bool log = true;
};

struct finalize_command {
    int word = 0; // a finalize_word; anything else is no command
    int at = 0;   // offset in the file
    int line = 0;
    std::vector<std::string> texts;
    std::vector<int> numbers;
    int choice = 0; // the one word of several that was given; 0: none
    finalize_call call;

    std::string source, target; // whole paths, where the command has them

    bool ends() const { return word == CMD_EOF || word == CMD_STOP || word == LEX_END; } // the file
    std::vector<std::string> files() const;                                              // that it makes
    bool changes_in_place() const; // those that are there
    bool moves() const;            // its source
};

// Reads the arguments as `format` tells, a letter each:
//   S text      N number      C texts that are joined      B labels and "{"
//   E [append|overwrite]      U [utf8|unicode]             X [withext S S]
//   T prefix|entry_prefix|entry|entry_postfix|postfix      P parameters until ";"
// Null, or what was expected.
const char *finalize_read_arguments(clv_lex &lex, const char *format, finalize_command &command);

// Reads what comes before the commands. 0, or a finalize_err with the reason in `message`.
int finalize_read_head(clv_lex &lex, finalize_head &head, std::string &message);

std::unique_ptr<clv_lex> finalize_lex_new(); // without its input
