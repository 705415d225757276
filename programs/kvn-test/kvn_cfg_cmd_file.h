#pragma once

#include "foundation/clv_lock.h"

// Command files are settings files. Those of content version 0 keep each group's items in four groups
// below it, named after the storage classes; since version 1 they are items of the group itself.

// Converts a file that is there. 0, or the cfg_error that kept it as it is.
int convert_cmd_file(const char *path, lock_mode lock);
