#pragma once

#include "foundation/clv_dir.h"

// What the user may do with the files and folders that the programs write. `flags` as for dir_check.
std::vector<dir_check_entry> check_permissions(unsigned flags = 0);     // what may be read or written
std::vector<dir_check_entry> check_permissions_neg(unsigned flags = 0); // what may not
