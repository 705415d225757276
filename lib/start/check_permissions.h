#pragma once

#include "foundation/clv_dir.h"

// What the user may not do with the files and folders that the programs write. `flags` as for dir_check.
// Without `recurse` only what lies directly in their directories: the trees of a large archive take their
// time.
std::vector<dir_check_entry> check_permissions_neg(unsigned flags = 0, bool recurse = true);
