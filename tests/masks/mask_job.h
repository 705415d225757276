/*
 * Gives a test a temporary folder with job/default in it and makes that template the active one.
 */
#pragma once

#include "config/kvn_cfg_job_dir.h"
#include "temp_folder.h"

#include <filesystem>

// A job that can store masks.
struct mask_job {
    mask_job()
    {
        std::filesystem::create_directories(folder / "job/default");
        kvn_cfg_set_active_template(path, "default");
    }
    // Must stay before path, which is initialised from it.
    temp_folder folder;
    const char *path = folder.path().c_str();
};
