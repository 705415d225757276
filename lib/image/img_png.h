#pragma once

#include "image/img_reader.h"

#include <png.h>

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
