#pragma once

#include "image/tiffassemble.h"

struct tiff_source {
    clv_tiff tiff; // null: see the result
    tiffassemble_result result = TIFFASSEMBLE_OK;
};

// Opens an image file of any kind as a TIFF file for reading. What is none becomes a page in a temporary one,
// which is gone when it is closed.
enum tiff_inks { INKS_AS_STORED, INKS_TO_RGB }; // what a TIFF page of printing inks comes as
tiff_source openSrcImage(const char *path, tiff_inks inks = INKS_AS_STORED);
