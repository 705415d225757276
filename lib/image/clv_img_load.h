#pragma once

#include "image/clv_img.h"
#include "image/img_type.h"

#include <functional>
#include <memory>
#include <stop_token>
#include <string>

// Image files as pictures in memory: JPEG, TIFF (its first page), PNG, BMP and PNM.

enum clv_img_load_error {
    CLV_IMG_LOAD_OK = 0,
    CLV_IMG_LOAD_ERR_OPEN = 1,
    CLV_IMG_LOAD_ERR_FORMAT = 2, // unknown, or a kind of it that nobody reads
    CLV_IMG_LOAD_ERR_MEMORY = 3,
    CLV_IMG_LOAD_ERR_IMAGE_PTR = 4, // no file name
    CLV_IMG_LOAD_ERR_LOAD = 5,      // damaged PNG or PNM data
    CLV_IMG_LOAD_ERR_STOPPED = 6,
    CLV_IMG_LOAD_ERR_ACCESS = 7,
    CLV_IMG_LOAD_ERR_PNM_HEAD = 8,
    CLV_IMG_LOAD_ERR_PNM_SIZE = 9,
    CLV_IMG_LOAD_ERR_PDF = 10, // PDF files are for an external viewer
    CLV_IMG_LOAD_ERR_CORRUPT_JPEG = 11,
    CLV_IMG_LOAD_ERR_CORRUPT_TIFF = 12,
    CLV_IMG_LOAD_ERR_CORRUPT_BMP = 14,
};

struct clv_img_load_options {
    // Not 0: the picture is scaled down, its proportions kept, until it fits; it is never enlarged. Much
    // faster, and needs far less memory, than loading all of it.
    int fit_width = 0, fit_height = 0;
    std::stop_token stop = {}; // looked at after every row
    std::function<void(int percent)> progress = {};
};

struct clv_img_load_result {
    std::shared_ptr<clv_img> image; // null: see the error
    clv_img_load_error error = CLV_IMG_LOAD_OK;
};

clv_img_load_result clv_load_image(const char *path, const clv_img_load_options &options = {});
// The first that exists of "<base>.pbm", "<base>.jpg" and all the other extensions.
clv_img_load_result misc_load_image_try_all(const char *base, const clv_img_load_options &options = {});
