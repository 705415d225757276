#pragma once

#include <string>
#include <vector>

// Texts that belong to a file of several pages, gathered page by page and printed in their order.
struct name_multi_page_list {
    struct entry {
        int position = 0; // usually the page number
        std::string text;
    };

    std::string id;
    bool sorted = false;
    bool active = false; // printed with all others
    std::vector<entry> entries;
};
