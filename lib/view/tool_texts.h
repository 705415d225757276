#pragma once

#include "view/tool.h"

#include <cmath>

// What masks and the parameters of a rescan say of tools, and how places become whole pixels in them: shared
// by the kinds of tools.

// Whole pixels. Regions that meet in the full image meet here too.
struct pixel_rect {
    long x = 0, y = 0, width = 0, height = 0;
};
inline pixel_rect tool_pixels(const full_rect &rect, double ratio_x = 1, double ratio_y = 1)
{
    const long x = std::lround(rect.x / ratio_x), y = std::lround(rect.y / ratio_y);
    return {x, y, std::lround((rect.x + rect.width) / ratio_x) - x,
            std::lround((rect.y + rect.height) / ratio_y) - y};
}
// For masks, in which a tool without a size is one that has none yet.
inline pixel_rect tool_shown_pixels(const tool_root &root, const full_rect &rect)
{
    const pixel_rect at = tool_pixels(rect, root.space.ratio_x(), root.space.ratio_y());
    return {at.x, at.y, std::max(at.width, 1L), std::max(at.height, 1L)};
}

std::string tool_size_statement(const tool_root &root); // "size fit=2 w=2480 h=3508;"

// "tool rect after_scan masking_name=\"a b\" ": how the statement of a tool begins.
std::string tool_begin_statement(const tool &which);

// Where the rectangle lies in the scan that the request is for.
pixel_rect tool_get_region(const tool_root &root, const tool_parlist_request &request, const full_rect &rect);
std::string tool_begin_region(const tool_parlist_request &request); // "parameter; front; "
// One region of a rescan: `settings` is a value string, `name` the masking name.
std::string tool_region_text(const tool_parlist_request &request, const std::string &settings,
                             const std::string &name);
std::string tool_image_settings(const pixel_rect &region); // "image_x:0+image_y:0+image_w:100+image_h:200"
// Its corners become those of the upright rectangle around it, which is all that stays when it is cropped.
std::string tool_get_parlist_rectify(const tool_root &root, const tool_parlist_request &request,
                                     const tool_quad &quad, bool crop);
// Its corners are named anew: A is again the one at the lower left.
tool_quad tool_turn_quad(const tool_quad &quad, const turned_page &page);
std::string tool_get_savelist_rectify(const tool_root &root, const tool_quad &quad); // "x=1 y=2, x=3 ..."
