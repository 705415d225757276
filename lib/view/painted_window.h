#pragma once

#include "view/view_picture.h"

#include <memory>

// What a window shows of a page, without the tools, kept from one drawing to the next. A page that has only
// moved is moved in it, too: then just the strips that came in are painted.
class painted_window
{
public:
    // False: there is no memory for it.
    bool paint(const view_picture &picture, const view_space &space, view_size window);
    void forget() { picture_ = nullptr; } // the picture: a later one may have its place in memory

    const clv_img *image() const { return image_.get(); } // null: nothing was painted

    static constexpr uint8_t BACKGROUND = 0xd9; // beside the page

private:
    void move(int step_x, int step_y);

    std::shared_ptr<clv_img> image_;
    view_space space_;                      // of what is in it
    const view_picture *picture_ = nullptr; // only to compare
};
