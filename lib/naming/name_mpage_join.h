#pragma once

#include <cstdio>
#include <string>
#include <vector>

// The pages of a file that an outside program joins, gathered while each page is named, and the commands of
// the finalize command file that join them. Where one command cannot hold all pages, they are joined in
// chunks, and then the chunks.
struct name_mpage_join {
    struct page {
        int number = 0;
        std::string file;   // goes into the command
        std::string source; // its size counts
    };

    std::string id;          // empty: the script's unnamed one
    bool print = false;      // with all others
    bool final_call = false; // a last command makes the result file
    std::string program, options, result_file, temp_dir;
    std::string script; // makes the result file from the joined one; empty: that is copied
    std::vector<page> pages;
};

// For a PDF toolkit: pages, "output", result. And for programs that take the result as their last argument,
// such as an image converter. `plain` writes command lines as they are typed. 0; 1, logged, and nothing is
// written, when a path cannot stand in a command.
int pdftk_mpage_list_print(name_mpage_join &join, FILE *out, bool plain = false);
int mpage_list_list_print(name_mpage_join &join, FILE *out, bool plain = false);

// All that are to be printed. 1 when one of them failed; the others are written.
int name_pdftk_mpage_list_print_all(FILE *out, std::vector<name_mpage_join> &joins, bool plain = false);
int name_mpage_list_list_print_all(FILE *out, std::vector<name_mpage_join> &joins, bool plain = false);
