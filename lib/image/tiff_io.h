#pragma once

#include "image/clv_tiff.h"

// TIFF files that are read and written many strips at once: faxes have hundreds of some bytes each. Null: the
// file cannot be opened.
clv_tiff tiff_read_blocks(const char *path, const char *mode);
// Once it has been closed, `is_written` tells whether the disk took all of it.
clv_tiff tiff_write_blocks(const char *path, const char *mode, bool &is_written);
