/*
 * Paints made-up pages into small windows with view_picture_paint and compares single pixels with
 * what the geometry predicts. The pages are gradients or stripes, so the colour of a pixel tells
 * which place of the page it came from, and no stored reference image is needed. Scale counts page
 * pixels per window pixel: 3508 rows at 35.08 fill 100 rows of the window.
 */
#include "view/view_picture.h"

#include <gtest/gtest.h>

namespace
{

// Channel 1 rises with y, the others (and the single gray one) with x. Multiplying before dividing
// keeps the steps in integers: x = 1500 of 3000 gives 1500 * 255 / 3000 = 127.
std::shared_ptr<clv_img> slope(int width, int height, clv_img_pixel type)
{
    auto image = clv_img_new(width, height, type);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            for (int i = 0; i < image->bytes_per_pixel(); ++i)
                image->row(y)[x * image->bytes_per_pixel() + i] =
                    static_cast<uint8_t>((i == 1 ? y * 255 / height : x * 255 / width));
    return image;
}

} // namespace

// Whatever the zoom, a pixel of the window has the colour of its place on the page.
TEST(view_picture, every_zoom_shows_the_page_where_it_is)
{
    for (const clv_img_pixel type : {CLV_IMG_RGB, CLV_IMG_GRAY}) {
        const auto picture = view_picture_new(slope(3000, 2000, type));
        const auto window = clv_img_new(301, 203, type);
        for (const double scale : {0.25, 1.0, 1.3, 2.0, 3.7, 4.0, 8.0, 16.0}) {
            view_space space;
            space.full = space.shown = {3000, 2000};
            space.scale = scale;
            space.left = scale > 10 ? 50 : 0;
            space.offset_x = scale > 9 ? 0 : 501;
            space.offset_y = scale > 9 ? 0 : 203;
            view_picture_paint(*picture, space, *window, {0, 0, 301, 203}, 176);
            view_picture_paint(*picture, space, *window, {40, 30, 100, 50}, 176); // a part of it fits in
            // The points lie inside and outside the part painted second, with (139, 79) as its
            // last pixel, so a seam between the two paintings would show.
            for (const auto &[x, y] : {std::pair{60, 5}, {100, 60}, {139, 79}, {200, 100}}) {
                const full_point at = space.to_full(screen_point{x + 0.5, y + 0.5});
                const uint8_t *const pixel = window->row(y) + x * window->bytes_per_pixel();
                EXPECT_NEAR(pixel[0], at.x * 255 / 3000, 2) << scale << ' ' << x;
                if (type == CLV_IMG_RGB) {
                    EXPECT_NEAR(pixel[1], at.y * 255 / 2000, 2) << scale << ' ' << y;
                }
            }
            // At 16 the page covers only 187.5 by 125 pixels. Column 0 lies left of the margin of
            // 50 and row 202 below the page, so both keep the background.
            if (scale > 10) {
                EXPECT_EQ(window->row(5)[0], 176);
                EXPECT_EQ(window->row(202)[0], 176);
            }
        }
    }
}

TEST(view_picture, a_large_page_in_a_small_window_keeps_its_lines)
{
    const auto page = clv_img_new(2480, 3508, CLV_IMG_GRAY); // a line of text of eight pixels, then paper
    for (int y = 0; y < page->height; ++y)
        memset(page->row(y), y / 8 % 2 ? 255 : 0, page->row_size);
    const auto window = clv_img_new(71, 100, CLV_IMG_GRAY);
    view_space space;
    space.full = space.shown = {page->width, page->height};
    space.scale = 35.08;
    view_picture_paint(*view_picture_new(page), space, *window, {0, 0, 71, 100}, 176);
    // A window row covers about 35 page rows, two periods of 16 and 3 more, so a mean stays near
    // 128 (19 white rows of 35 give 139). Taking single rows would give 0 or 255.
    for (int y = 1; y < 99; ++y)
        EXPECT_NEAR(window->row(y)[35], 128, 40) << y;
}

TEST(view_picture, tiny_pictures_and_pages_are_no_trouble)
{
    // Nothing is compared here; the painting only has to come to an end. A page of 5000 by 1 at
    // scale 100 is a hundredth of a window pixel high.
    for (const auto &[width, height] : {std::pair{1, 1}, {5000, 1}, {1, 5000}, {3, 3}}) {
        const auto picture = view_picture_new(slope(width, height, CLV_IMG_RGB));
        const auto window = clv_img_new(50, 50, CLV_IMG_RGB);
        for (const double scale : {0.1, 1.0, 2.5, 100.0}) {
            view_space space;
            space.full = space.shown = {width, height};
            space.scale = scale;
            view_picture_paint(*picture, space, *window, {0, 0, 50, 50}, 176);
        }
    }
}
