#pragma once

#include "config/kvn_cfg.h"

#include <string>

// The settings file "global-symbols" names the programs that everybody on this machine runs. Where users
// share it, one of them could make the others run his: unless only this user or root can have written it, the
// log says why, and its texts are left out.
struct global_symbols {
    std::shared_ptr<kvn_cfg> cfg; // null: there is none, or it is damaged
    bool whole = false;           // with its texts
};
global_symbols global_symbols_read(const std::string &path);
