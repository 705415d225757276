#pragma once

#include "config/global_prop.h"

// As long as it lives, the program is busy with pages, and its state tells.
struct img_active {
    img_active() { global_flags |= ACTIVE_SCAN; }
    ~img_active() { global_flags &= ~uint32_t{ACTIVE_SCAN}; }
    img_active(const img_active &) = delete;
    img_active &operator=(const img_active &) = delete;
};
