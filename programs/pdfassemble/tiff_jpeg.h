#pragma once

#include "image/tiff_rows.h"

#include <string>

inline const std::string JPEG_START = "\xff\xd8";
// Follows the start of a file whose pixels are red, green and blue as they are, not YCbCr.
inline const std::string JPEG_RGB_MARK("\xff\xee\0\x0e"
                                       "Adobe\0\x64\0\0\0\0\0",
                                       16);

// The JPEG data of a TIFF page as one JPEG file, each pixel coded as it was. Empty: its strips cannot be
// joined. Throws std::runtime_error when they cannot be read.
std::string tiff_jpeg(TIFF *tiff, const tiff_layout &layout);

std::string tiff_read_strip(TIFF *tiff, uint32_t strip);
