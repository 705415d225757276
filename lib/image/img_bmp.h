#pragma once

#include "image/clv_img.h"

#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// A BMP file, row by row.

// The file's two headers; their fields are named as the format's own description orders them.
struct clv_bmp_header {
    static constexpr size_t SIZE = 54; // bytes in the file

    uint16_t magic = 0x4d42; // "BM"
    uint32_t file_size = 0;
    uint32_t data_offset = 0;
    uint32_t info_size = 40;
    int32_t width = 0;
    int32_t height = 0;    // above 0, whichever way the rows go
    bool top_down = false; // the top row comes first: stored as a height below 0
    uint16_t planes = 1;
    uint16_t bits = 0;
    uint32_t compression = 0; // 0: none
    uint32_t image_size = 0;
    int32_t x_per_meter = 0, y_per_meter = 0; // pixels
    uint32_t colors_used = 0, colors_important = 0;
};

// From and to the bytes at the start of a file; what is missing reads as 0.
clv_bmp_header clv_bmp_parse_header(std::string_view bytes);
std::string clv_bmp_gen_header(const clv_bmp_header &header);

struct clv_bmp_color {
    uint8_t blue = 0, green = 0, red = 0, unused = 0;
};

enum clv_bmp_mode {
    CLV_BMP_CHECK = 1,  // reading; null unless the file begins with "BM"
    CLV_BMP_UPDATE = 2, // reading, and writing what is changed
    CLV_BMP_READ = 3,
    CLV_BMP_WRITE = 4, // the header starts empty: fill it, then write it and the rows in any order
};

struct clv_bmp : clv_bmp_header {
    struct closer {
        void operator()(FILE *stream) const { fclose(stream); }
    };
    std::unique_ptr<FILE, closer> file;
    std::vector<clv_bmp_color> palette; // always there up to 8 bits a pixel, never above
};

inline uint64_t clv_bmp_calc_line_size(uint64_t width, int bits)
{
    return clv_img_calc_line_size(width, bits, 4);
}

// Null, logged, when the file cannot be opened or its headers make no picture.
std::unique_ptr<clv_bmp> clv_bmp_open_file(const char *path, clv_bmp_mode mode);

// False: it is compressed, or has 16 bits a pixel, and nobody here can read its rows.
bool clv_bmp_is_supported(const clv_bmp_header &header);

// Rows count from the top, wherever the file has them; a row takes clv_bmp_calc_line_size bytes.
bool clv_bmp_read_line(clv_bmp &bmp, uint8_t *row, int y);
bool clv_bmp_write_line(clv_bmp &bmp, const uint8_t *row, int y);
bool clv_bmp_write_header(clv_bmp &bmp); // and the palette
// Ends a file that was written: true when everything has reached it.
bool clv_bmp_close_file(std::unique_ptr<clv_bmp> bmp);
