#pragma once

#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "config/kvn_sym.h"
#include "temp_folder.h"

// A program with settings and variables of its own.
struct settings {
    settings()
    {
        KVN_ENV.sym = kvn_sym_open((folder / "variables").c_str(), LOCK_MODE_NONE);
        KVN_ENV.cfg = kvn_cfg_new(folder.file("test.cfg", "").c_str(), LOCK_MODE_NONE);
    }
    temp_folder folder;
};
