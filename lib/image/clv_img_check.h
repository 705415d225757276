#pragma once

#include "image/img_type.h"

// What the header of an image file says. No pixel is read.
struct clv_img_header {
    int format = IMG_TYPE_NONE; // none: no image, or its header cannot be read; then all is 0
    int width = 0, height = 0;  // of the upright picture, as x_dpi and y_dpi
    int orientation = 1;        // how it lies in the file, as TIFF and EXIF count: 1 is upright
    int bits = 0;               // a pixel in the file: 1, 8, 24 and so on
    bool palette = false;       // whose value is a palette's index
    bool inks = false;          // its samples are printing inks (CMYK)
    int x_dpi = 0, y_dpi = 0;   // 0: the file does not say
    bool unmarked_rgb = false;  // JPEG data of red, green and blue that many programs take for YCbCr
};

// For PNM, JPEG, TIFF (its first page), BMP and PNG files.
clv_img_header clv_img_check_get_wh(const char *path);

// Whether such a file goes on to the end of its picture: one that breaks off has a good header, too. True for
// formats that do not tell.
bool clv_img_check_is_whole(const char *path);

// Whether a message of the libraries that read pictures, or of programs that use them, tells of pixels that
// are missing or wrong. They go on all the same, and end as if nothing had happened.
bool clv_img_tells_damage(std::string_view message);
