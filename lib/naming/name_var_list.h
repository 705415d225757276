#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <variant>
#include <vector>

// Variables that are still to be declared: each name once, with a number or a text.
struct name_var {
    std::string name;
    std::variant<int64_t, std::string> value;
};

// False, logged: there is one of that name, which stays as it is.
bool name_var_list_add(std::vector<name_var> &list, name_var variable);
void name_var_list_print(FILE *out, const std::vector<name_var> &list);
// The lines of a script's init section that declare them.
std::string name_var_list_gen_init_section(const std::vector<name_var> &list);
