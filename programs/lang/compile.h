#pragma once

#include "group.h"

// The .lang files that programs load (foundation/lang_table.h), one for each language of the table, with the
// items that are in use.

struct split_options {
    std::string dst_dir; // gets a folder "<language>-edit" for each; empty: the files go where they say
    bool posnr = false;  // each text begins with its position number, to find it again in a window
};
// All files or, after a failure, none are new. 0, or 1 and the reason on standard output.
int split_file(const group_t &table, const split_options &options);
