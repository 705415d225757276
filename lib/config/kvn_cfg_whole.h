#pragma once

#include "config/kvn_cfg.h"

// Settings files of a job that are read in one go and replaced whole, whoever holds them.

// 0; 1 when there is no such file, 2 when it is damaged.
int kvn_cfg_read_whole(const std::string &path, std::shared_ptr<kvn_cfg> &cfg);
// 0, or 1: the old file stays.
int kvn_cfg_write_whole(kvn_cfg &cfg, const std::string &path);
