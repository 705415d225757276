#pragma once

#include "imgmng/img_store.h"

#include <algorithm>
#include <string>
#include <vector>

// Where the operator is in a job, and where he can go from there. Positions count from 1 in list order; the
// one behind the last page is empty.

// The pages on the screen change in blocks: of four views, 5 to 8 go together.
struct img_block {
    int first;   // the position in its first view
    int current; // the view of the current page, from 0
};
constexpr img_block img_block_of(int position, int views)
{
    return {(position - 1) / views * views + 1, (position - 1) % views};
}

// The nearest position that has a page; 1 in an empty job.
constexpr int img_position_near(int position, int pages)
{
    return std::clamp(position, 1, std::max(pages, 1));
}

// The next page of the list whose picture was there after so many changes of the job (trans_count), or 0.
int img_next_older(file_list &list, int slot, int changes);

// "2, 5-7": for the user, who gets no endless list.
std::string img_positions_text(std::vector<int> positions);

enum img_search_kind {
    SEARCH_IMAGE, // a page with a picture
    SEARCH_MARKED,
    SEARCH_PLACE_HOLDER,
    SEARCH_MESSAGE, // a page with something to do, or with a message of a program
};
// The next such page behind a position, or with `back` before it. 0: there is none.
int img_search(const img_store &store, img_search_kind kind, int from, bool back = false);
