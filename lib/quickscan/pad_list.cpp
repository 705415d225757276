#include "quickscan/pad_list.h"

#include <algorithm>

size_t pad_list_unsaved(const pad_list &pages)
{
    return static_cast<size_t>(std::ranges::count(pages, false, &pad_list_entry::is_saved));
}

std::vector<size_t> pad_list_next(const pad_list &pages, size_t views)
{
    const bool all = pad_list_unsaved(pages) == 0;
    std::vector<size_t> next;
    for (size_t i = 0; i < pages.size() && next.size() < views; ++i)
        if (all || !pages[i].is_saved)
            next.push_back(i);
    return next;
}
