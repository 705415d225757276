#pragma once

#include <string>
#include <vector>

// Parameter strings ("mode:color+dpi:300") that a scan applies one after the other.
struct drx_scan_par_entry {
    int side = 0; // drx_side
    std::string settings;
    std::string info; // lines for the image's info file
};
using drx_scan_par = std::vector<drx_scan_par_entry>;

// Adds a parameter string for the side, or a block that brings its own:
//     parameter; settings "mode:color+dpi:300"; info_file page1; back;
// A block without settings adds nothing.
void drx_scan_par_add_par_str(drx_scan_par &list, const char *text, int side);
