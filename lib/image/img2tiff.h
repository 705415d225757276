#pragma once

#include "image/img_reader.h"
#include "image/pdf_image.h"
#include "image/tiffassemble.h"

#include <algorithm>
#include <string>
#include <vector>

// Image files as TIFF pages. Each function fills an empty TIFF file with the page, its pixels as exact as
// they were; a damaged image, or one that cannot be a page, gives an exit status of `tiffassemble`, and a log
// line.

tiffassemble_result ppm2tiff(img_file &file, TIFF *out);
tiffassemble_result bmp2tiff(img_file &file, TIFF *out);
tiffassemble_result png2tiff(img_file &file, TIFF *out);
tiffassemble_result pdf2tiff(img_file &file, TIFF *out);
tiffassemble_result jpeg2tiff(img_file &file, TIFF *out); // its data goes in as it is coded
// Of any kind, as views show it: grey, or red, green and blue, of 8 bits, on white paper.
tiffassemble_result colors2tiff(img_file &file, TIFF *out);
// `name` stands in messages. A resolution that is set already serves data without one. `white_is_zero` is of
// grey data in which a whole picture is inverted.
tiffassemble_result jpeg2tiff(const std::string &jpeg, const char *name, TIFF *out,
                              bool white_is_zero = false);

// What the functions above share: the tags that every page needs.
struct tiff_page_format {
    int64_t width = 0, length = 0;
    int bits = 8, samples = 1, photometric = PHOTOMETRIC_MINISBLACK, compression = COMPRESSION_NONE;
    bool one_strip = false; // else strips of the usual size
};
void tiff_begin_page(TIFF *out, const tiff_page_format &format);
void tiff_set_resolution(TIFF *out, double x_dpi, double y_dpi); // in whole dots per inch; 0: unknown

void tiff_set_profile(TIFF *out, const std::string &icc_profile); // unless the page has one already

// Any list of colours with `red`, `green` and `blue` of a byte each. Those that it lacks are black.
template <class palette>
void tiff_set_colors(TIFF *out, int bits, const palette &colors)
{
    std::vector<uint16_t> red(size_t{1} << bits), green(red), blue(red);
    for (size_t i = 0; i < std::min(colors.size(), red.size()); ++i) {
        red[i] = static_cast<uint16_t>(colors[i].red * 257);
        green[i] = static_cast<uint16_t>(colors[i].green * 257);
        blue[i] = static_cast<uint16_t>(colors[i].blue * 257);
    }
    TIFFSetField(out, TIFFTAG_COLORMAP, red.data(), green.data(), blue.data());
}
