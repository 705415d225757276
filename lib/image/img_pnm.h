#pragma once

#include "image/img_type.h"

#include <cstdio>
#include <optional>

struct clv_pnm_header {
    img_type format = IMG_TYPE_NONE;
    int width = 0, height = 0;
    int maximum = 0; // of a sample, 1 to 65535; two bytes each when above 255
};

enum clv_pnm_error { CLV_PNM_OK = 0, CLV_PNM_NO_MAGIC, CLV_PNM_NO_SIZE, CLV_PNM_NO_MAXIMUM };

// Reads the header of a P1 to P6 file or a test raster, and leaves the file at its first sample.
clv_pnm_error clv_pnm_get_header(FILE *file, clv_pnm_header &header);

// The next number of the header, or sample of a P2 or P3 file, past white space and comments.
std::optional<int> clv_pnm_get_number(FILE *file);
