#pragma once

#include "view/view_space.h"

#include <string>

// A page is turned or mirrored, and what is drawn on it goes along.
struct page_turn {
    int rotation = 0, scale = 1; // clockwise; so many parts of a degree
    int mirror = 0;              // then: 1 horizontally, 2 vertically

    bool is_set() const { return rotation != 0 || mirror != 0; }
    std::string parameters() const; // as a rescan takes them
};

// One that was, whose size is `now`.
class turned_page
{
public:
    turned_page(const page_turn &turn, view_size before, view_size now);

    full_point place(full_point at) const;
    // A rectangle stays upright. By a few degrees it grows until all that lay in it still does, or shrinks
    // until nothing else does.
    full_rect around(const full_rect &area) const;
    full_rect inside(const full_rect &area) const;

    int quarters; // clockwise, 0 to 3; the rest is the slant
    int mirror;
    view_size before, now;

private:
    double sine_, cosine_; // of the slant
};
