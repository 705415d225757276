#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>

struct name_script;

// The variables and functions of a naming script, and the one kind of value that its machine works on.

// Files, messages and listings show these numbers.
enum name_type : int {
    NAME_INT = 1,
    NAME_DATA = 2, // what an operator makes of a text: a number that is neither an int nor a text
    NAME_STRING = 3,
    NAME_BUILTIN = 5,  // written in C++
    NAME_FUNCTION = 6, // of the script
    NAME_PTR = 7,      // an open file, see name_files.h
};

enum name_storage : unsigned {
    NAME_TRANSIENT = 1,
    NAME_PERSISTENT = 2,
    NAME_LOCAL = 4,
    NAME_PROTOTYPE = 8,
    NAME_EVOLVING = 0x10,
    NAME_ARRAY = 0x20,
    NAME_PREVIOUS = 0x40,
    NAME_FIELD = 0x100, // it stands in for a field of the pages, which may declare it as a number, too
};

using name_builtin_func = void (*)(name_script &);

// `number` is an int (32 bits, sign-extended), a file's handle, a function's address in the program, a
// built-in's entry point, or the address of a text. A text is always handed on by reference: so built-ins
// write into the variable that was given to them, and `==` asks for the same variable, not the same text.
struct name_value {
    name_type type = NAME_INT;
    int64_t number = 0;

    std::string &text() const { return *reinterpret_cast<std::string *>(number); } // of a NAME_STRING only
};

// A value on its way into a variable: 5, "text", name_new_value::ptr(file).
struct name_new_value {
    name_new_value(int32_t value) : type(NAME_INT), number(value) {}
    name_new_value(std::string_view value) : type(NAME_STRING), text(value) {}
    name_new_value(const std::string &value) : type(NAME_STRING), text(value) {}
    name_new_value(const char *value) : type(NAME_STRING), text(value ? value : "") {}
    static name_new_value ptr(int64_t handle) { return {NAME_PTR, handle}; }
    static name_new_value function(int64_t address) { return {NAME_FUNCTION, address}; }
    static name_new_value builtin(name_builtin_func entry)
    {
        return {NAME_BUILTIN, reinterpret_cast<int64_t>(entry)};
    }

    name_type type;
    int64_t number = 0;
    std::string_view text;

private:
    name_new_value(name_type its_type, int64_t its_number) : type(its_type), number(its_number) {}
};

// A variable, a function, or a literal of the program. It stays where it is as long as its script lives,
// so a caller may keep a reference to a variable that it sets for every page.
struct name_sym {
    name_sym(std::string_view its_name, const name_new_value &initial, unsigned its_storage);
    name_sym(const name_sym &) = delete;
    name_sym &operator=(const name_sym &) = delete;

    const std::string name;
    name_value value;
    std::string text;         // of a string: `value` refers to it
    unsigned storage;         // name_storage bits, and callers' own; 0: a literal
    int line = 0, column = 0; // of a literal in the source
    int use_count = 0;        // compiled calls
};

// For a variable at hand, whose type is known: nothing is checked.
inline void name_sym_set_int(name_sym &sym, int32_t value) { sym.value.number = value; }

std::string name_sym_shown(const name_sym &sym); // its value in listings

struct name_symtab {
    std::deque<name_sym> symbols; // in the order they were added
    std::unordered_map<std::string_view, name_sym *> by_name;
    std::function<void(const char *text)> message; // gets every complaint of the functions below
};

name_sym *name_symtab_get(const name_symtab &table, std::string_view name); // null: none

// These return a NAME_ERR code of name_script.h: 0, or why the value was not taken. Every refusal has been
// reported. A built-in function takes no value and does not complain.
int name_symtab_set(name_symtab &table, name_sym &sym, const name_new_value &value);
int name_symtab_put_val(name_symtab &table, std::string_view name, const name_new_value &value);
// Declares: a prototype is resolved, a variable declared again takes the new value and storage (and the
// result is NAME_ERR_DUP_SYMBOL).
int name_symtab_add(name_symtab &table, std::string_view name, const name_new_value &value,
                    unsigned storage = NAME_TRANSIENT);
// Sets the variable, or adds it when there is none.
int name_symtab_add_put_val(name_symtab &table, std::string_view name, const name_new_value &value,
                            unsigned storage = NAME_TRANSIENT);
// Adds what must be new: null, reported, for a name that is taken.
name_sym *name_symtab_install(name_symtab &table, std::string_view name, const name_new_value &value,
                              unsigned storage = NAME_TRANSIENT);

// Functions that are called and nowhere defined: each is reported, the result is how many.
int name_symtab_check_unresolved(name_symtab &table);

// All symbols, on standard output.
void name_symtab_print(const name_symtab &table);
