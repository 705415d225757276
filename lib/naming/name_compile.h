#pragma once

#include "naming/name_script.h"

#include <string_view>

// The compiler of the naming language. Every message it has goes to the script's message function; the
// first syntax error ends the compilation.

// An empty script: no variables, no built-in functions. Add what its source may use, then compile.
std::shared_ptr<name_script> name_comp_new(unsigned debug_flags = 0);

// Compiles into a script that was not compiled before. A name_err, also kept in the script.
int name_new_parse_and_finish(name_script &script, std::shared_ptr<clv_lex_buf> source);

// All at once, without built-in functions; `error` tells how it went.
std::shared_ptr<name_script> name_comp_parse_mem(std::string_view source, unsigned debug_flags, int *error);

bool name_check_reserved_word(std::string_view name);
// The first character that a function's name must not have and this text has; 0: none.
char name_check_illegal_char(std::string_view text);
