#pragma once

#include "naming/name_script.h"

#include <initializer_list>
#include <span>

// The functions that scripts call and C++ provides. Each file that implements some of them ends with their
// table, and name_init_builtin_functions installs all tables into a new script:
//
//     void do_strcat(name_script &script)
//     {
//         if (!name_check_pars(script, "strcat", "ss"))
//             return;
//         std::string all = name_stack_get_str(script, 1) + name_stack_get_str(script, 2);
//         name_stack_set_str(script, 1, all);
//         name_ret_set_int(script, static_cast<int>(all.size()));
//     }
//
//     constexpr name_builtin TABLE[] = {{"strcat", do_strcat}, ...};
//     const std::span<const name_builtin> name_text_builtins = TABLE;
//
// Arguments are numbered as the script's author counts them, from 1. Texts are references to the variables
// that the script gave: setting one changes the variable, and changes what name_stack_get_str returned for
// it. A wrong call is reported and gives an error result, and the script goes on; only script.error and an
// exception end its run.

struct name_builtin {
    const char *name;
    name_builtin_func run;
};

extern const std::span<const name_builtin> name_text_builtins;   // texts, files, paths, dates, numbering
extern const std::span<const name_builtin> name_output_builtins; // programs, data files, messages, info files
extern const std::span<const name_builtin> name_list_builtins;   // check, display and multi-page lists
extern const std::span<const name_builtin> name_join_builtins;   // commands that join pages

void name_init_builtin_functions(name_script &script);

// ---- the arguments of the call that is running ----

int name_stack_count(const name_script &script);
// What the readers below say of an argument that is not there: type 0, the number 0, the empty text.
int name_stack_get_datatyp(const name_script &script, int argument); // a name_type
int name_stack_get_int(const name_script &script, int argument);
int64_t name_stack_get_ptr(const name_script &script, int argument); // for name_script::files
const std::string &name_stack_get_str(const name_script &script, int argument);
// Where a message places the argument: its name ("none") and, for a literal, its line and column.
const name_slot *name_stack_get(const name_script &script, int argument); // null: none
// Replaces the text of the variable given as that argument. A constant of the program stays as it is.
// False, logged: no text was given.
bool name_stack_set_str(name_script &script, int argument, std::string_view text);

// Whether the built-in `name` was called with arguments of these types: 's' a text, 'i' a number, 'p' a file;
// a '+' at the end lets any others follow. A wrong call is reported and has the result -1, or, for a built-in
// that gives a text, `failure`, where "%d" stands for the wrong argument (0: their count).
bool name_check_pars(name_script &script, const char *name, std::string_view types,
                     const char *failure = nullptr);

// Whether finalize may write to that path. When it may not, an export ends with an error; names that are only
// shown may be any.
bool name_check_path(name_script &script, const char *name, const std::string &path);

// name_script::writes, for what a user has put into his script: the log says that it does nothing. Once,
// since names are asked for page after page.
bool name_check_writes(name_script &script, const char *name);

// Reads the first arguments into these places: &an_int, &a_string_view (valid until its variable changes).
// `count`: how many the call must have; 0: any. False when it has others: reported.
struct name_par {
    name_par(int *place) : type(NAME_INT), number(place) {}
    name_par(std::string_view *place) : type(NAME_STRING), text(place) {}

    name_type type;
    int *number = nullptr;
    std::string_view *text = nullptr;
};
bool name_get_stack_pars(name_script &script, int count, std::initializer_list<name_par> places);

// ---- the result: the one of the last call stays when a built-in sets none ----

void name_ret_set_int(name_script &script, int value);
void name_ret_set_ptr(name_script &script, int64_t handle);
void name_ret_set_str(name_script &script, std::string_view text);
