#pragma once

#include "config/kvn_cfg.h"

#include <string>

// A removable drive gets another name on every computer. What was written there names its files as they were
// called at that time; this finds them under the drive's name of today.
class moved_drive
{
public:
    // One folder of the drive, as it was called and as it is.
    moved_drive(const std::string &before, const std::string &now);

    bool is_moved() const { return before_ != now_; }
    std::string follow(const std::string &path) const; // one that lies elsewhere comes back as it is
    bool follow(kvn_cfg_item &settings) const;         // all their texts; false: none has changed

private:
    std::string before_, now_; // what differs, as near to the drive's root as both are alike
};
