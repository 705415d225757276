#pragma once

#include "image/img_jpeg.h"
#include "image/tiff_rows.h"

#include <string>

// The JPEG data of a TIFF page as one JPEG file, each pixel coded as it was. Empty: its strips cannot be
// joined. Throws std::runtime_error when they cannot be read.
std::string tiff_jpeg(TIFF *tiff, const tiff_layout &layout);

std::string tiff_read_strip(TIFF *tiff, uint32_t strip);
