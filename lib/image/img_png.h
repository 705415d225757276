#pragma once

#include "image/img_reader.h"

#include <functional>
#include <png.h>
#include <string_view>

// An open PNG file. What libpng finds wrong is logged and ends the step that runs under `escape`.
struct png_decoder {
    png_structp png = nullptr;
    png_infop info = nullptr;
    library_escape escape;

    png_decoder();
    ~png_decoder() { png_destroy_read_struct(&png, &info, nullptr); }
    png_decoder(const png_decoder &) = delete;
    png_decoder &operator=(const png_decoder &) = delete;

    bool read_header(img_file &file, clv_img_header &header);
    std::string profile() const; // behind the header
};

// Hands on the coded pixels of a PNG file, block by block: Flate data, each row with a predictor of its own.
void png_read_data(FILE *file, const std::function<void(std::string_view block)> &take);
// Quickly, and small where there is much white. False: the disk is full.
bool png_write(FILE *file, const clv_img &image);
