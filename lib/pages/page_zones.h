#pragma once

#include "imgmng/after_scan.h"

#include <functional>
#include <stop_token>
#include <string>
#include <vector>

// Bar codes and texts are read from pages that wait for it (lib/imgmng/img_zones.h). For threads.

struct page_zones {
    int slot = 0, since = 0; // as img_unread has it
    std::vector<after_scan_zone> zones = {};
};

// From each page as it was scanned, on which its zones lie, whatever becomes of it meanwhile. All at once.
inline constexpr size_t PAGE_ZONES_AT_ONCE = 4;
std::vector<page_zones> page_zones_read(const img_store &job, const std::vector<int> &slots,
                                        const std::stop_token &stop);

// Of a job that no window has to have open: all that is still to be read, and the index values that follow
// from it. Empty: nothing is left; else what went wrong, for the user, and such pages wait on.
std::string page_zones_finish(const std::string &capture_directory, const std::stop_token &stop,
                              const std::function<void(int percent)> &progress);
