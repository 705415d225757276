#pragma once

#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

struct name_script;

// Texts that belong to a file of several pages, gathered page by page and printed in their order.
struct name_multi_page_list {
    struct entry {
        int position = 0; // usually the page number
        std::string text; // an empty one is never printed
    };

    std::string id;
    bool sorted = false;
    bool active = false; // printed with all others
    std::vector<entry> entries;
};

// These work on the lists of a script and find theirs by its name. 0, or 1 when the script's message function
// has been told why not.
int name_multi_page_list_new(name_script &script, std::string_view id, bool active); // or sets only `active`
// Creates the list, active, when there is none.
int name_multi_page_list_append(name_script &script, std::string_view id, std::string_view text,
                                int position);
int name_multi_page_list_prepend(name_script &script, std::string_view id, std::string_view text,
                                 int position);
int name_multi_page_list_write(name_script &script, std::string_view id,
                               const char *path); // sorted, in lines

// By position; entries of the same position stay in their order.
void name_multi_page_list_sort(std::vector<name_multi_page_list> &lists);
// All active lists as they are: each text and a blank; numbered: each in a line, after its position.
void name_multi_page_list_print_all(FILE *out, const std::vector<name_multi_page_list> &lists, bool numbered);
void name_multi_page_list_write_list(FILE *out, const name_multi_page_list &list, bool numbered,
                                     char separator = '\n');
