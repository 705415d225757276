/*
 * Keeps the painted window between drawings and reuses what it can. paint() compares the new space
 * with the stored one; after a plain shift it moves the pixels and paints the strips that came in,
 * otherwise it paints everything.
 */
#include "view/painted_window.h"

#include <cmath>
#include <cstdlib>
#include <cstring>

bool painted_window::paint(const view_picture &picture, const view_space &space, view_size window)
{
    const auto [width, height] = window;
    // The shift in pixels of the window; positive when the view goes right or down over the page,
    // so the pixels go left or up.
    const double x = (space.offset_x - space_.offset_x) / space.scale;
    const double y = (space.offset_y - space_.offset_y) / space.scale;
    const int step_x = static_cast<int>(std::lround(x)), step_y = static_cast<int>(std::lround(y));
    const clv_img_pixel type = picture.loaded().pixel_type == CLV_IMG_GRAY ? CLV_IMG_GRAY : CLV_IMG_RGB;
    const bool has_room = image_ && image_->width == width && image_->height == height;
    // Shifting works only by whole pixels and only if some of the old content stays in view.
    const bool has_moved =
        has_room && picture_ == &picture && space_.scale == space.scale && space_.full == space.full &&
        space_.left == space.left && space_.top == space.top && std::fabs(x - step_x) < 1e-3 &&
        std::fabs(y - step_y) < 1e-3 && std::abs(step_x) < width && std::abs(step_y) < height;
    if (!has_room || image_->pixel_type != type)
        image_ = clv_img_new(width, height, type);
    if (!image_)
        return false;
    const auto paint_area = [&](const view_area &area) {
        view_picture_paint(picture, space, *image_, area, BACKGROUND);
    };
    if (has_moved) {
        move(step_x, step_y);
        // With a width of 800 and a step of 30, columns 770 to 799 are new; with -30 it is columns
        // 0 to 29.
        if (step_x != 0)
            paint_area({step_x > 0 ? width - step_x : 0, 0, std::abs(step_x), height});
        if (step_y != 0)
            paint_area({0, step_y > 0 ? height - step_y : 0, width, std::abs(step_y)});
    } else {
        paint_area({0, 0, width, height});
    }
    space_ = space;
    picture_ = &picture;
    return true;
}

void painted_window::move(int step_x, int step_y)
{
    const int samples = image_->bytes_per_pixel(), kept = image_->width - std::abs(step_x);
    for (int i = 0; i < image_->height - std::abs(step_y); ++i) {
        const int to = step_y >= 0 ? i : image_->height - 1 - i; // no row before it has been moved away
        // memmove, because source and target overlap within a row when the step is only sideways.
        std::memmove(image_->row(to) + std::max(-step_x, 0) * samples,
                     image_->row(to + step_y) + std::max(step_x, 0) * samples,
                     static_cast<size_t>(kept * samples));
    }
}
