#pragma once

#include "group.h"

#include <string>

// Collects the texts of the programs from their sources, layout scripts and settings: whatever stands in
// lang_get_string("group", "text") and the like, also inside string literals, as #define and in pieces.
class source_checker
{
public:
    explicit source_checker(group_t &table); // forgets what was in use
    // A file whatever its name, or the files of a whole folder that hold texts by their names (no .cpp).
    // False: it cannot be read, which standard output explains.
    bool check(const std::string &path);

private:
    group_t &table_;
    item_index index_;

    bool check_c_file(const std::string &path);
};
