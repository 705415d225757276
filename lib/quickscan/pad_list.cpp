/*
 * Counts the pages still to be saved and picks the page for each view.
 */
#include "quickscan/pad_list.h"

#include <algorithm>

size_t pad_list_unsaved(const pad_list &pages)
{
    return static_cast<size_t>(std::ranges::count(pages, false, &pad_list_entry::is_saved));
}

std::vector<std::optional<size_t>> pad_list_next(const pad_list &pages, size_t views)
{
    const bool all = pad_list_unsaved(pages) == 0;
    std::vector<std::optional<size_t>> shown(views);
    size_t free = 0; // the next view
    for (size_t i = 0; i < pages.size(); ++i) {
        if (!all && pages[i].is_saved)
            continue;
        // `views` must be at least 1, or the subtraction wraps around.
        const size_t view = std::min(pages[i].view, views - 1); // there may have been more of them
        // Pages for views 0, 1, 0: the third finds `free` at 2, so it begins another sheet.
        if (view < free)                                        // the next sheet
            break;
        shown[view] = i;
        free = view + 1;
    }
    return shown;
}
