#pragma once

#include "image/clv_img.h"

// Copies and scales rectangles of pictures. Nothing is clipped: both rectangles lie inside their bitmaps.

struct clv_bitmap_area {
    uint8_t *pixels = nullptr;               // of the bitmap: its first row begins here
    size_t row_size = 0;                     // bytes from row to row
    int x = 0, y = 0, width = 0, height = 0; // the rectangle, in pixels
};

clv_bitmap_area clv_img_area(clv_img &image); // all of it
clv_bitmap_area clv_img_area(clv_img &image, int x, int y, int width, int height);

// ---- copies: the source rectangle, to the place where the destination's begins ----

void clv_bitblt_08(const clv_bitmap_area &source, const clv_bitmap_area &destination);
void clv_bitblt_24(const clv_bitmap_area &source, const clv_bitmap_area &destination);
void clv_bitblt_24_to_8(const clv_bitmap_area &source, const clv_bitmap_area &destination);

// ---- scaling: all of the source rectangle onto all of the destination's ----

// Between the four pixels around: for enlarging, and reducing to no less than half.
void clv_stretch_blt_8_bi_lin(const clv_bitmap_area &source, const clv_bitmap_area &destination);
void clv_stretch_blt_24_bi_lin(const clv_bitmap_area &source, const clv_bitmap_area &destination);
// The average of all that a pixel covers: for reducing further.
void clv_stretch_blt_8_convolut(const clv_bitmap_area &source, const clv_bitmap_area &destination);
void clv_stretch_blt_24_convolut(const clv_bitmap_area &source, const clv_bitmap_area &destination);

// All of a picture in another size, by whichever of these suits. Null: no memory.
std::shared_ptr<clv_img> clv_img_scale(clv_img &image, int width, int height);

// The part of a picture that lies there, without what is beside it. Grey if asked for, else as the picture
// is; its rows lie one behind the other. Null: nothing is left, or no memory.
std::shared_ptr<clv_img> clv_img_cut(clv_img &image, int x, int y, int width, int height, bool gray);
