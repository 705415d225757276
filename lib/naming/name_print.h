#pragma once

#include "naming/name_builtin.h"

#include <string>
#include <string_view>

// The printf of the naming language, behind all built-ins that print. Beside d, i, u, x, X, c and s it knows
// R for a Roman numeral, and a and A for a number in letters.

// What a text needs where it is written to. A conversion asks for it by name: "%:xml:s".
enum name_escape {
    NAME_ESC_NONE = 0,
    NAME_ESC_STR = 1,     // inside a string constant
    NAME_ESC_XML = 2,     // in XML, also in an attribute
    NAME_ESC_HTMLSTR = 4, // HTML whose tags stay tags
    NAME_ESC_PATH = 5,    // with backslashes
    NAME_ESC_UNIXPATH = 6,
    NAME_ESC_DOSPATH = 7,
    NAME_ESC_EXCELXML = 8, // XML that keeps its line feeds in a cell
    NAME_ESC_ARG = 9,      // one argument in a command-line file
    NAME_ESC_LINE = 10,    // on one line of a file: line ends become blanks
    NAME_ESC_NAME = 11,    // part of a path; a folder that begins the text stays as it is
};

void name_print_out(std::string &out, std::string_view text, name_escape escape);

// Appends the text that the running call's format gives; `format` is the number of that argument, the values
// follow it. False when the format or a value cannot be used, which has been reported; the text up to there
// stays in `out`. `escape` is for the conversions that ask for none.
bool name_print(name_script &script, int format, std::string &out, name_escape escape = NAME_ESC_NONE);
