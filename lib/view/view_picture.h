#pragma once

#include "image/clv_img.h"
#include "view/view_space.h"

#include <memory>
#include <vector>

// A picture as views paint it: as it was loaded, and halved again and again. A repaint reads the smallest
// that has enough pixels, so that a page of any size moves without a stutter.
struct view_picture {
    view_size size;                               // in its file, which may have more pixels than were loaded
    std::vector<std::shared_ptr<clv_img>> levels; // the largest first

    const clv_img &loaded() const { return *levels.front(); }
    bool is_whole() const { return loaded().width >= size.width; }
};
using view_picture_ptr = std::shared_ptr<const view_picture>;

// For the thread that loads: halving a large page takes a while. Null: there is no image, or no memory.
view_picture_ptr view_picture_new(std::shared_ptr<clv_img> image);

// The smallest of its sizes with at least that many pixels on the longer side.
const std::shared_ptr<clv_img> &view_picture_small(const view_picture &picture, int side);

struct view_area {
    int x, y, width, height;
};
// Paints an area of the window, whose picture has the same kind of pixels; `background` is what lies beside
// the page.
void view_picture_paint(const view_picture &picture, const view_space &space, clv_img &window,
                        const view_area &area, uint8_t background);
// It has fewer pixels than the window could show, though the page has more.
bool view_picture_is_coarse(const view_picture &picture, const view_space &space);
