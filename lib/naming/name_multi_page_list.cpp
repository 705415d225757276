/*
 * Keeps named lists of texts in a script, to be filled in any order and printed by position.
 * Adding an entry clears the list's sorted flag; sorting happens when one list is written to a
 * path or when the caller sorts them all. The functions that print to an open stream take const
 * lists and print the entries as they lie, so they need that sort before them.
 */
#include "naming/name_multi_page_list.h"

#include "naming/name_script.h"
#include "platform/replace_file.h"

#include <algorithm>

namespace
{

// The pointer leads into the script's own container, so it should not be kept while lists are
// added.
name_multi_page_list *find(name_script &script, std::string_view id)
{
    auto list = std::find_if(script.multi_page_lists.begin(), script.multi_page_lists.end(),
                             [&](const name_multi_page_list &row) { return row.id == id; });
    return list == script.multi_page_lists.end() ? nullptr : &*list;
}

name_multi_page_list &find_or_add(name_script &script, std::string_view id)
{
    if (name_multi_page_list *list = find(script, id))
        return *list;
    return script.multi_page_lists.emplace_back(
        name_multi_page_list{.id = std::string(id), .active = true, .entries = {}});
}

int complain(name_script &script, const char *function, const char *what)
{
    name_error_printf(script, "%s: %s\n", function, what);
    return 1;
}

void sort(name_multi_page_list &list)
{
    // Code that changes the entries has to clear the flag, or the sort is skipped.
    if (!list.sorted)
        std::stable_sort(list.entries.begin(), list.entries.end(),
                         [](const auto &a, const auto &b) { return a.position < b.position; });
    list.sorted = true;
}

int add(name_script &script, const char *function, std::string_view id, bool in_front, std::string_view text,
        int position)
{
    if (id.empty())
        return complain(script, function, "null ptr (id)");
    name_multi_page_list &list = find_or_add(script, id);
    // The end chosen matters only among equal positions, as the sort is stable: with A and B
    // appended at 1, a C prepended at 1 gives C, A, B, but a C prepended at 5 comes last.
    list.entries.insert(in_front ? list.entries.begin() : list.entries.end(), {position, std::string(text)});
    list.sorted = false;
    return 0;
}

} // namespace

int name_multi_page_list_new(name_script &script, std::string_view id, bool active)
{
    if (id.empty())
        return complain(script, __func__, "null ptr (id)");
    find_or_add(script, id).active = active;
    return 0;
}

int name_multi_page_list_append(name_script &script, std::string_view id, std::string_view text, int position)
{
    return add(script, __func__, id, false, text, position);
}

int name_multi_page_list_prepend(name_script &script, std::string_view id, std::string_view text,
                                 int position)
{
    return add(script, __func__, id, true, text, position);
}

int name_multi_page_list_write(name_script &script, std::string_view id, const char *path)
{
    name_multi_page_list *list = find(script, id);
    // Unlike appending, writing does not create a missing list.
    if (!list)
        return complain(script, __func__, "no multi page list found");
    sort(*list);
    auto write = [&](FILE *out) {
        name_multi_page_list_write_list(out, *list, false);
        return 0;
    };
    return replace_file(path, write) == REPLACE_OK ? 0 : complain(script, __func__, "error open cmd-file");
}

void name_multi_page_list_sort(std::vector<name_multi_page_list> &lists)
{
    std::for_each(lists.begin(), lists.end(), sort);
}

void name_multi_page_list_print_all(FILE *out, const std::vector<name_multi_page_list> &lists, bool numbered)
{
    for (const name_multi_page_list &list : lists)
        if (list.active)
            name_multi_page_list_write_list(out, list, numbered, ' ');
}

void name_multi_page_list_write_list(FILE *out, const name_multi_page_list &list, bool numbered,
                                     char separator)
{
    // Ten digits hold even INT_MAX, 2147483647, the position the trace log gives its postfix; 7
    // becomes 0000000007. Numbered lines ignore the separator; otherwise it follows the last text
    // too.
    for (const name_multi_page_list::entry &entry : list.entries)
        if (entry.text.empty())
            continue;
        else if (numbered)
            fprintf(out, "%010d - %s\n", entry.position, entry.text.c_str());
        else
            fprintf(out, "%s%c", entry.text.c_str(), separator);
}
