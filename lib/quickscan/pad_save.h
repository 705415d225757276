#pragma once

#include "quickscan/pad_list.h"
#include "quickscan/pad_session.h"

// How captured pages become files under the names that the user has given their views.

struct pad_save_file {
    size_t page; // in the list
    std::string from, to;
    std::string error = {}; // why it is not saved; empty: it is
};

std::vector<pad_save_file> pad_save_plan(const pad_list &pages, const pad_session &session, size_t views);

// What stands in the way: files that are there and would be replaced, those that cannot be, and names that
// more than one page would get.
struct pad_save_obstacles {
    std::vector<std::string> existing, locked, doubles;
};
pad_save_obstacles pad_save_check(const std::vector<pad_save_file> &files);

// A file that is there is replaced by a whole new one, or stays. `moves`: the captured files themselves go
// there. May take as long as the disk.
void pad_save(std::vector<pad_save_file> &files, bool moves);
// Afterwards: what has been saved counts as such.
void pad_list_saved(pad_list &pages, const std::vector<pad_save_file> &files, bool moves);
