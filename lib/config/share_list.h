#pragma once

#include "config/kvn_env.h"

#include <string>
#include <vector>

// What is installed of one kind, such as views or icon sets: a folder each, which may tell its name in a file
// "info.kvn-cfg". A language may also be a single file, "german.lang".

struct share_entry {
    std::string id; // the name of the folder, or of the file without its ending
    std::string name, info;
    std::string path;
};

// By their names. The user's own folder takes the place of the shipped one; it may hold no more than what he
// has changed there, and no name.
std::vector<share_entry> share_list(const kvn_share_path &share);
