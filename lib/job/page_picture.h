#pragma once

#include "image/clv_img_check.h"

#include <string>

// What the picture of a job's page is, for everything that makes files of it. Several threads and programs
// may ask at once.

// The header of the image file, with the page's resolution: what the file says of it, else what its scanner
// or its import has noted in the info file, else 300. It stays 0 where neither can be read.
clv_img_header page_picture_header(const std::string &image, const std::string &info);

// Outside programs see nothing but the image file.
enum page_reader {
    READS_PICTURES, // ImageMagick: any kind, and with all its bits
    // Tesseract, and vips for viewers of its pyramids: few kinds, upright, in the colours of screens, and
    // with one resolution for both sides
    READS_PLAIN,
};
// Whether such a program can read the file as it is, and knows the page's size by it.
bool page_picture_suits(const std::string &image, const std::string &info, page_reader reader);
// Writes the page's picture to `file` so that it does. False: it cannot be read, or the disk did not take it.
bool page_picture_write(const std::string &image, const std::string &info, page_reader reader,
                        const std::string &file);
