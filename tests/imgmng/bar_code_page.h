/*
 * Builds a binary PGM image of 1200 by 120 pixels: the codes side by side in the upper 60 rows,
 * white below.
 */
#pragma once

#include "../../programs/scanner-sim/bar_code.h"

#include <string>
#include <vector>

// A page of bars, from the left edge of the zone on; below them nothing.
inline std::string page_with(const std::vector<std::string> &codes)
{
    constexpr int WIDTH = 1200, BAR = 3, HEIGHT = 60;
    std::string row(WIDTH, '\xff');
    size_t at = 60;
    for (const std::string &code : codes) {
        char color = 0;
        for (const char width : bar_code(code)) {
            const auto size = static_cast<size_t>((width - '0') * BAR);
            // Width 2 becomes 6 pixels; the codes must fit, since replacing past the end lengthens
            // the row or throws.
            row.replace(at, size, size, color);
            color = static_cast<char>(~color);
            at += size;
        }
        at += 60;
    }
    std::string page = "P5\n1200 120\n255\n";
    for (int y = 0; y < 2 * HEIGHT; ++y)
        page += y < HEIGHT ? row : std::string(WIDTH, '\xff');
    return page;
}
