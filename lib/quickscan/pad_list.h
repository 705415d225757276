#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

// What quick scan has captured, in the order of scanning: a side each. The files lie where they were scanned
// to, until the next scan takes their names.
struct pad_list_entry {
    int format = 0; // img_type
    int side = 0, split_page = 0, split_count = 0;
    int scan_time = 0;                                             // seconds since 1970
    size_t view = 0;                                               // where it came up, which gives its name
    std::string image = {}, preview = {}, special = {}, info = {}; // its files; special: the PDF
    bool is_saved = false;
    std::string name = {};   // that it is saved under
    std::string record = {}; // pad_record.h, until it is in good hands

    // What the user gets: the PDF where he has asked for one.
    const std::string &file() const { return special.empty() ? image : special; }
};
using pad_list = std::vector<pad_list_entry>;

size_t pad_list_unsaved(const pad_list &pages);
// What the views show of them: the first sheet that is not saved yet. When all are, the first one again.
std::vector<std::optional<size_t>> pad_list_next(const pad_list &pages, size_t views);
