#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <functional>
#include <memory>
#include <string>

// An image that is made line by line, from the top, while it is written: the largest page at the highest
// resolution needs no more memory than a small one.
struct picture {
    enum pixels { BILEVEL, INDEXED, GREY, COLOUR };

    int width = 0, height = 0, dpi = 0;
    pixels kind = COLOUR;
    // Fills `line` with the next line: bits from the highest on, 1 is black; palette_colour indices; grey
    // values; or red, green and blue.
    std::function<void(uint8_t *line)> next_line;

    size_t line_size() const
    {
        size_t columns = static_cast<size_t>(width);
        return kind == BILEVEL ? (columns + 7) / 8 : kind == COLOUR ? columns * 3 : columns;
    }
};

struct rgb {
    uint8_t red, green, blue;
};
// The fixed palette of indexed pictures: 6 reds by 7 greens by 6 blues.
rgb palette_colour(int index);

struct picture_format {
    std::string file;        // jpeg, tiff, tf8 (a TIFF that may pass 4 GB), bmp, pdf, png or pnm
    std::string compression; // of a TIFF or PDF: none, g4, jpeg or lzw
    int quality = 85;        // of JPEG data
};

const char *content_type(const picture_format &format);

// The whole file, in memory. A compression that the pixels cannot have becomes none. Neither JPEG nor PNM
// takes indexed pictures.
std::shared_ptr<FILE> write_picture(const picture &source, const picture_format &format);
