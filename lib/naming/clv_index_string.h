#pragma once

#include "naming/clv_index_list.h"

// Index strings: the templates that users write for paths, file names and texts, such as
// "%s(job_name)-%04d(page_number)". A token is '%', an escape between colons, a '0' to fill with zeros, a
// width, the conversion (d, x, X and R for numbers, s for texts) and the name of a variable, or of a function
// with "()". "%%" is a percent sign.

// A piece of an index string: a text (INDEX_TEXT, in `var`) or a token, whose `var` is the name in it. One
// that is known also has its entry's prompt, index_typ, storage_class, min and max.
struct clv_index_part : clv_index_entry {
    int line = 0, column = 0; // of its first character, from 0
    int error = 0;            // of a token whose name or type is wrong
};
constexpr int INDEX_UNKNOWN_VARIABLE = 5; // the error of a name that cannot be used

struct clv_index_split {
    std::vector<clv_index_part> parts;
    int error = 0; // the string breaks off there: the parts end before it
    int line = 0, column = 0;
    char refused = 0; // by a path; 0: that is not the error
};

enum clv_index_split_flags : unsigned {
    INDEX_SPLIT_PATH = 1,     // it names a file or directory: what no path may hold is an error
    INDEX_SPLIT_REQUIRED = 2, // so is a null text
};

// `mask` says where the string is used: a variable must be offered there. Null list: names are not looked up.
clv_index_split clv_index_string_split(const clv_index_list *list, const char *text, unsigned mask,
                                       unsigned flags = 0);

// The sentence for the user; empty when there is no error.
std::string clv_index_error_string(int line, int column, int error);
std::string index_select_first_error(const clv_index_split &split);

// The statement of the naming language that makes the text of the parts; `name` is where it goes. Empty for
// the call types that take no index string.
std::string clv_index_string_gen_call(const std::vector<clv_index_part> &parts, const std::string &name,
                                      int call_typ);
// The same from the index string. Empty, logged, when it breaks off.
std::string clv_index_parse(const std::string &name, const std::string &text, int call_typ);

// The piece of an index string that stands for the entry: splitting it gives the entry's name and format.
std::string clv_index_gen_string(const clv_index_entry &entry);
