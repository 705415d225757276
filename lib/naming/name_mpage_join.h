#pragma once

#include <string>
#include <vector>

// The pages of a file that an outside program joins, and what its command lines are made of.
struct name_mpage_join {
    struct page {
        int number = 0;
        std::string file;   // goes into the command
        std::string source; // its size counts
    };

    std::string id; // empty: the script's unnamed one
    bool print = false;
    bool final_call = false;
    std::string program, options, result_file, temp_dir, script;
    std::vector<page> pages;
};
