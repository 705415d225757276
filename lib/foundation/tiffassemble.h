#pragma once

#include "foundation/clv_tiff.h"

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

// How a page is written. What is not set stays as the source has it, and a page whose data need not change is
// copied as it is coded.
struct tiff_page_settings {
    static constexpr uint32_t WHOLE_PAGE = UINT32_MAX;

    std::optional<uint16_t> compression = {}; // libtiff's COMPRESSION_...
    std::optional<uint16_t> predictor = {};   // of LZW and Deflate
    std::optional<uint32_t> g3_options = {};
    int jpeg_quality = 75;
    bool jpeg_raw_colours = false;            // RGB stays RGB
    std::optional<uint16_t> planes = {};      // PLANARCONFIG_CONTIG or PLANARCONFIG_SEPARATE
    std::optional<uint16_t> fill_order = {};  // FILLORDER_...
    std::optional<bool> tiled = {};           // or in strips; as the first page unless set
    uint32_t rows_per_strip = 0;              // 0: as the source; WHOLE_PAGE: one strip
    uint32_t tile_width = 0, tile_length = 0; // 0: as the source
};

// Exit statuses of the program.
enum tiffassemble_result : int {
    TIFFASSEMBLE_OK = 0,
    TIFFASSEMBLE_USAGE = 1,
    TIFFASSEMBLE_NO_OUTPUT = 2,
    TIFFASSEMBLE_NO_SOURCE = 3, // or it is no image that can be a page
    TIFFASSEMBLE_NO_BIAS = 5,
    TIFFASSEMBLE_WRONG_BIAS = 7,
    TIFFASSEMBLE_PAGE_FAILED = 11, // damaged data, or the output could not be written
};

struct tiffassemble_job {
    std::vector<std::string> sources; // image files of any kind; the first page of each
    std::string output;
    tiff_page_settings page = {};
};

// Builds one TIFF file of all sources, a page each, in their order. The file appears under its name when it
// is whole; until then, and after any failure, what was there before stays. To rewrite a page as one strip:
//
//     tiffassemble({.sources = {source}, .output = copy,
//                   .page = {.tiled = false, .rows_per_strip = tiff_page_settings::WHOLE_PAGE}});
int tiffassemble(const tiffassemble_job &job);
