#pragma once

#include "parameters/drx_script.h"

#include <span>

// The words of scanner scripts, for the parser and for runs.

struct drx_script_word {
    const char *name;
    // What follows the word, a letter for each argument: 'n' a number, 't' a text (an identifier, or anything
    // in double quotes), 'f' the same for a file that is made, 'a' an address or a session, which need no
    // quotes, 'w' one of `words`. A capital letter: it must be there.
    const char *arguments = "";
    const char *usage = ""; // the arguments as the help shows them
    const char *help = "";  // empty: not shown
    int (*run)(drx_script &script, const drx_script_cmd_rec &command) = nullptr; // gives the result
    const char *words = "";             // that also can stand for a text: "rewind eject"
    bool ends = false;                  // the commands after it are not run
    int drx_script::*setting = nullptr; // of the whole script: holds from when it is read
    bool makes_file() const { return *arguments == 'f' || *arguments == 'F'; }
};

std::span<const drx_script_word> drx_script_words();

// Prints how the last command went, and gives its result; 0 for a mere warning.
int drx_script_check_err(const drx_req &req);
