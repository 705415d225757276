#pragma once

#include <array>
#include <string>
#include <vector>

// What a rescan without the scanner does to a page, in the order of its members. It comes in the texts that a
// scanner gets, too: "rotation_mult:100+rotation:9000+image_x:10+image_y:20+image_w:300+image_h:400".

struct drx_area {
    int x = 0, y = 0, w = 0, h = 0;

    bool operator==(const drx_area &) const = default;
    bool is_set() const { return *this != drx_area(); }
};

struct drx_fill {
    drx_area area;
    std::string color = "#000000";

    bool operator==(const drx_fill &) const = default;
};

struct drx_corner { // of what is straightened: it lies at 1, and comes to 2
    int x1 = 0, y1 = 0, x2 = 0, y2 = 0;

    bool operator==(const drx_corner &) const = default;
};

struct drx_set {
    std::string function = "Default"; // of a user's script, which makes the page of the embedded area
    drx_area embedded;
    double rotation = 0, rotation_mult = 1; // clockwise; so many parts of a degree
    enum { MIRROR_NONE, MIRROR_HORIZONTAL, MIRROR_VERTICAL } mirror = MIRROR_NONE;
    std::vector<drx_fill> fill; // the last one counts only when "fill_next" has come behind it
    std::array<drx_corner, 4> rectify;
    size_t rectify_count = 0; // how often "rectify_next" came; 0: nothing is straightened
    drx_area crop;
    int preview_scale = 4;

    drx_set() : fill(1) {}
    double degrees() const { return rotation_mult == 0 ? rotation : rotation / rotation_mult; }
    bool operator==(const drx_set &) const = default;
};

// Applies a parameter text to what is set already. Names that it does not know are for the scanner.
void drx_set_parse(drx_set &set, const std::string &text);
