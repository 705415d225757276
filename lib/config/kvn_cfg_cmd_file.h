#pragma once

#include "config/kvn_cfg.h"

// Command files are settings files. Those of content version 0 keep each group's items in four groups
// below it, named after the storage classes; since version 1 they are items of the group itself.

// As kvn_cfg_new; an old file is converted and written first.
std::shared_ptr<kvn_cfg> kvn_cfg_cmd_file_new(const char *path, lock_mode lock);
// Converts a file that is there. 0, or the cfg_error that kept it as it is.
int convert_cmd_file(const char *path, lock_mode lock);
