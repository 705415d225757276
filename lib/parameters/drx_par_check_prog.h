#pragma once

#include "foundation/clv_lex.h"
#include "parameters/drx_par.h"

// A compiled parameter check: the code of a small stack machine. It can serve several sets, each with its
// own entries for the settings that the program names.

// A word that does something to a setting.
struct par_check_action {
    enum operands { SETTING, SETTING_VALUE, SETTING_TYPE, SETTING_LIST };
    enum manner {
        PLAIN,
        ONLINE,    // needs the scanner, and a session
        DESCRIBES, // outside of blocks it changes the description of the setting, at once
        BUILT_IN,  // a word of the built-in rules: they never choose what the scanner does not list
    };

    const char *name;
    operands takes;
    void (*run)(drx_par_entry &entry, const std::string &value);
    manner how = PLAIN;
};
std::span<const par_check_action> par_check_actions();

enum par_check_opcode {
    PAR_SECTION, // goes to `target` when the condition that follows names a missing setting
    PAR_PUSH,    // the setting's value, and whether it has changed
    PAR_POP,
    PAR_EQUAL, // the top becomes whether its value is `text`
    PAR_NOT_EQUAL,
    PAR_AND, // of the two on top
    PAR_OR,
    PAR_JUMP,
    PAR_JUMP_FALSE, // takes the top
    PAR_JUMP_CASE,  // when the top's value is `text`, in upper or lower case
    PAR_ACTION,
    PAR_CALL,
    PAR_RETURN, // from the main program: ends it
    PAR_EXIT,
    PAR_PRINT,
};

struct par_check_entry {
    par_check_opcode opcode;
    int setting = -1; // its number in the program
    std::string text = {};
    int target = 0;
    const par_check_action *action = nullptr;
};

struct drx_par_check_prog {
    std::vector<par_check_entry> code;
    std::vector<std::string> settings; // the names
    int start = 0;
};

std::string par_check_code_line(const drx_par_check_prog &prog, int address);

// The set's entries for the settings of the program, in their order. Null: there is none.
std::vector<drx_par_entry *> par_check_bind(const drx_par &par, const drx_par_check_prog &prog);

// Null after a syntax error, which has been reported. `built_in`: with the words that only built-in rules
// know.
std::shared_ptr<const drx_par_check_prog> par_check_compile(drx_par &par, std::shared_ptr<clv_lex_buf> source,
                                                            bool built_in = false);

const drx_par_check_prog &par_check_built_in_rules();
