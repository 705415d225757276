#pragma once

#include "config/kvn_cfg.h"

// Two settings trees brought together, and double items taken out of one. Source and destination are
// groups, as a rule the roots of two handles.

// Adds what the destination lacks.
void kvn_cfg_merge(const kvn_cfg_item &source, kvn_cfg_item &destination);
// And gives what it has the values of the source, where the types allow it.
void kvn_cfg_replace(const kvn_cfg_item &source, kvn_cfg_item &destination);

// Opens the destination with the items of the source file added: new default settings for a user's file.
// The caller writes it. Without a source file it is only opened.
std::shared_ptr<kvn_cfg> kvn_cfg_new_merge_files(const char *source, const char *destination, lock_mode lock);
// Adds them only when the source file is the newer one.
std::shared_ptr<kvn_cfg> kvn_cfg_new_merge_files_if_new(const char *source, const char *destination,
                                                        lock_mode lock);

// Leaves one item of each name in every group: of two texts the longer one, else the first. Groups stay,
// and so does an empty text beside another.
void kvn_cfg_check_doublette(kvn_cfg &cfg);
// In a file, which must be there and in nobody's use. 0, or a cfg_error.
int kvn_cfg_check(const char *path);
