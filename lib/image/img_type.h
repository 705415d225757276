#pragma once

#include <string_view>

// The image file formats. The numbers stand in jobs' image lists and info files.
enum img_type : int {
    IMG_TYPE_NONE = 0,
    IMG_TYPE_PNM_P4 = 1,
    IMG_TYPE_PNM_P5 = 2,
    IMG_TYPE_PNM_P6 = 3,
    IMG_TYPE_JFIF = 4,
    IMG_TYPE_JFXX = 5,
    IMG_TYPE_JPEG = 6, // any other JPEG file, such as one that begins with EXIF data
    IMG_TYPE_TIFF = 7,
    IMG_TYPE_BMP = 8,
    IMG_TYPE_PNM_TEST = 9, // our own test raster: "PT", width, height, then grey bytes
    IMG_TYPE_PDF = 10,
    IMG_TYPE_PNM_P1 = 11,
    IMG_TYPE_PNM_P2 = 12,
    IMG_TYPE_PNM_P3 = 13,
    IMG_TYPE_PNG = 14,
    IMG_TYPE_JP2 = 15,
    IMG_TYPE_PLACEHOLDER = 16, // a page of a job that has no picture yet; never found in a file
    IMG_TYPE_ZIP = 17,
    IMG_TYPE_TIFF64 = 18,
};

// The format of a file that begins with these bytes; 32 are enough for all of them.
img_type clv_get_img_format(std::string_view begin);
// -1 when the file cannot be opened.
int clv_read_img_format(const char *path);

// The extension of its files, without the point; "unknown" for any other number.
const char *clv_get_img_ext(int type);
// Prints number and name as one line on standard output.
void clv_print_img_type(int type);
