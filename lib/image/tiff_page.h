#pragma once

#include "image/clv_tiff.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>

// How a page is written. What is not set stays as the source has it, and pixels that need no change are
// copied as they are coded: no JPEG page loses quality, no fax page is coded again.
struct tiff_page_settings {
    static constexpr uint32_t WHOLE_PAGE = UINT32_MAX;

    std::optional<uint16_t> compression = {}; // COMPRESSION_...; JPEG: always coded anew, with this quality
    int jpeg_quality = 75;
    bool jpeg_raw_colours = false;            // RGB stays RGB
    std::optional<uint16_t> predictor = {};   // PREDICTOR_..., of LZW, Deflate, LZMA and Zstandard
    std::optional<uint32_t> g3_options = {};  // GROUP3OPT_...
    std::optional<uint16_t> fill_order = {};  // FILLORDER_...
    std::optional<uint16_t> planes = {};      // PLANARCONFIG_...
    std::optional<bool> tiled = {};           // or in strips
    uint32_t rows_per_strip = 0;              // 0: as the source; WHOLE_PAGE: one strip
    uint32_t tile_width = 0, tile_length = 0; // 0: as the source

    std::string xmp = {}; // the page's XMP packet, in place of the source's
    // Text tags in place of the source's. When given, even if empty, the page has no EXIF dates and comment.
    std::optional<std::map<uint32_t, std::string>> texts = {};

    bool ignore_read_errors = false; // damaged pixels come as far as they can be read
};

enum page_copy {
    PAGE_FAILED = 0,   // the log says why
    PAGE_DECODED = 1,  // its pixels were read
    PAGE_AS_CODED = 2, // unread: whether they can be, tiff_page_test tells
};

// Fills the output's new directory with the source's current page: its tags, private ones too, and its
// pixels. A PageNumber becomes `page_number`, which then counts on; one below 0 leaves it as it is. The dark
// image `bias`, of one strip sample a pixel, is subtracted when given.
page_copy copy_directory(TIFF *source, TIFF *output, const tiff_page_settings &settings, int &page_number,
                         TIFF *bias = nullptr);

// Reads all pixels of the current page. False: the log says why they cannot be.
bool tiff_page_test(TIFF *page);
