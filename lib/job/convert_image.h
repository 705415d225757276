#pragma once

#include "foundation/clv_args.h"

// The whole kvn-convert command: converts an image file, computes its checksum, or writes into an info file
// what it, or a colour profile, is like. Other programs run it too, with the arguments that would follow its
// name; they link kvn-magick and have called magick_limits(). 0, or 1 after saying on standard output what
// went wrong.
int main_convert_image(arg_cursor arguments);

// The words that info files have for ImageMagick's numbers; "Undefined" for any other number.
const char *convert_image_get_dpi_unit_str(int units);
const char *convert_image_get_colorspace_str(int colorspace);
const char *convert_image_get_compression_str(int compression);
const char *convert_image_get_endian_str(int endian);
