#pragma once

#include "image/clv_img_check.h"
#include "image/tiff_page.h"

#include <functional>
#include <string>
#include <vector>

// Exit statuses of the program `tiffassemble`.
enum tiffassemble_result : int {
    TIFFASSEMBLE_OK = 0,
    TIFFASSEMBLE_USAGE = 1, // also: no page at the place given in its file
    TIFFASSEMBLE_NO_OUTPUT = 2,
    TIFFASSEMBLE_NO_PNM = 2,    // a source is called PNM, but its header is none
    TIFFASSEMBLE_NO_SOURCE = 3, // missing, damaged, or no image that can be a page
    TIFFASSEMBLE_NO_BIAS = 5,
    TIFFASSEMBLE_WRONG_BIAS = 7,
    TIFFASSEMBLE_PAGE_FAILED = 11, // pixels cannot be read or written
};

struct tiffassemble_job {
    std::vector<std::string> sources; // image files of any kind; of each, one page
    std::string output;
    tiff_page_settings page = {}; // its `tiled` also follows the first source

    std::string mode = {};         // letters for libtiff: "b" or "l" set the byte order
    bool append = false;           // the pages follow those that are in the output already
    uint32_t directory_offset = 0; // of the page in each source's file; 0: the first
    std::string bias = {};         // a dark image, subtracted from every page
    // Of a job: the sources are names in "recover" of the temporary one, or else in "images" of the other.
    std::string capture_dir = {}, capture_dir_tmp = {};
    // What is known of such a page: its file does not always tell the resolution.
    std::function<clv_img_header(const std::string &image, const std::string &name)> header = {};
    std::string status_file = {}; // gets a line before each page, unless `total` is 0
    int total = 0;
};

// Builds one TIFF file of all sources, in their order. It appears under its name when it is whole; until
// then, and after any failure, what was there stays. What happens is logged. To rewrite a page as one strip:
//
//     tiffassemble({.sources = {source},
//                   .output = copy,
//                   .page = {.tiled = false, .rows_per_strip = tiff_page_settings::WHOLE_PAGE}});
tiffassemble_result tiffassemble(const tiffassemble_job &job);
