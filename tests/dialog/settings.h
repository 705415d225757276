#pragma once

#include "config/kvn_env.h"
#include "temp_folder.h"

// A program with settings and variables of its own, for as long as this object lives.
struct settings {
    settings()
    {
        KVN_ENV = std::make_unique<kvn_env>();
        KVN_ENV->sym = kvn_sym_open((folder / "variables").c_str(), LOCK_MODE_NONE);
        KVN_ENV->cfg = kvn_cfg_new(folder.file("test.cfg", "").c_str(), LOCK_MODE_NONE);
    }
    ~settings() { KVN_ENV = nullptr; }
    temp_folder folder;
};
