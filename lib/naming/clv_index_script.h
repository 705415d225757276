#pragma once

#include "naming/clv_index_string.h"

// Text of the naming language from index entries. Whatever a user typed, as a variable's first value or in an
// index string, stands in it as a text and cannot end one.

// One declaration for each variable of the list that asks for it.
std::vector<std::string> clv_index_gen_init_section(const clv_index_list &list);

// The statements that give each variable the value of its body.
std::vector<std::string> clv_index_gen_cmds(const clv_index_list &list);

// The functions of all entries that are not hidden. The tokens of their index strings are added to `parts`,
// and the variables in them will be declared. An index string that breaks off gives no function.
std::string clv_index_gen_functions(clv_index_list &list, std::vector<clv_index_part> &parts);

// Writes a job's naming script, and beside it the settings file "used-var", which tells the editors what the
// script uses. Empty, or why not: a sentence for the user. An old script is then out of date and must not be
// run.
std::string index_build_name_script(clv_index_list list, const std::string &directory,
                                    const std::string &name);
