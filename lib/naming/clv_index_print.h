#pragma once

#include "naming/clv_index_list.h"

#include <cstdio>

// Index variables on paper: for users who look for one, and for traces.

enum index_print_mode : unsigned {
    INDEX_PRINT_TABLE = 1, // which variable may be used where
    INDEX_PRINT_HELP = 2,
    INDEX_PRINT_SPREADSHEET = 4, // XML Spreadsheet 2003
};

// The built-in variables, sorted by name; several modes give one after the other.
void index_print_index_list(FILE *file, unsigned mode);

// Name, type, uses and help of each variable; unless `all`, those of metadata and multi-page files are left
// out.
void clv_index_list_print_var_docu(FILE *file, const clv_index_list &list, bool all);
