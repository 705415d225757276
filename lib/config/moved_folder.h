#pragma once

#include "config/kvn_cfg.h"
#include "foundation/clv_sym_file.h"

#include <string>

// Folders get other names: a removable drive on every computer, a home when its user is renamed or his data
// goes to another disk. What was written there names its files as they were called at that time; this finds
// them under the name of today.
class moved_folder
{
public:
    // One folder in there, as it was called and as it is.
    moved_folder(const std::string &before, const std::string &now);

    bool is_moved() const { return before_ != now_; }
    std::string follow(const std::string &path) const; // one that lies elsewhere comes back as it is
    bool follow(kvn_cfg_item &settings) const;         // all their texts; false: none has changed
    bool follow(clv_sym_file &variables) const;        // all their paths

private:
    bool change(std::string &path) const;

    std::string before_, now_;           // what differs, as near to the root as both are alike
    std::string home_before_, home_now_; // below these all has moved, above them only what is found
};
