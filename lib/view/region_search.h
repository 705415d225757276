#pragma once

#include "image/clv_img.h"

#include <vector>

// Finds the papers that lie apart on one scan, by their edges: what stands out from its surroundings makes a
// map of small blocks, and blocks that touch are one paper, with all that lies inside.

struct region_search {                               // lengths in pixels of the picture
    int density = 128;                               // how much an edge stands out, 0 to 255
    double smallest = 0;                             // of the width and height of a paper
    double left = 0, top = 0, right = 0, bottom = 0; // bands at the edges that are not looked at
    bool red = true, green = true, blue = true;      // of these colours; grey pictures need one of them
    bool operator==(const region_search &) const = default;
};

struct region_point {
    int x = 0, y = 0;
};
struct found_region {
    int left, top, right, bottom;                                // around it; the ends do not belong to it
    region_point top_left, top_right, bottom_right, bottom_left; // its corners, also when it lies askew
};

// From top to bottom, and from left to right where they begin at the same height.
std::vector<found_region> region_search_run(const clv_img &picture, const region_search &search);
