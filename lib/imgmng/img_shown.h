#pragma once

#include "imgmng/img_names.h"
#include "imgmng/img_page.h"
#include "imgmng/img_store.h"

#include <cstdint>
#include <string>

// All that a page of a job shows on the screen. Whoever has one that is equal has nothing to paint anew.

struct img_shown_file {
    std::string path; // empty: the page has no such file
    int64_t changed = 0, size = 0;
    bool is_missing = false; // it should be there

    bool operator==(const img_shown_file &) const = default;
};

struct img_shown {
    int position = 0, pages = 0; // of the list
    int slot = 0;                // 0: there is no page, and nothing more is set
    std::string id;
    uint32_t flags = 0; // img_list_entry_flags
    int format = 0, version = 0;
    int brought_by = 0; // as img_list_entry has it: another picture has another one
    bool is_marked = false, uses_masking_name = false; // by the names of its job
    int sign = 0;                                      // see img_page_get_sign
    img_names::page_name name;
    img_page_texts texts;
    img_shown_file preview, image, special;
    std::string info, index, capture; // its info file, its index values; the folder of its job
    std::string error;                // what is missing or damaged, for the user
    bool is_changing = false;         // somebody is at its files, and some of them are not there now

    const std::string &file_for_others() const // other programs get the special file, where there is one
    {
        return special.path.empty() || special.is_missing ? image.path : special.path;
    }
    img_seen seen() const { return {slot, brought_by}; }
    bool operator==(const img_shown &) const = default;
};

img_shown img_show(const img_store &store, img_names &names, int position);
