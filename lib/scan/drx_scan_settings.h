#pragma once

#include "scan/drx_scan.h"

// What the scanner's settings mean for a run.
struct drx_scan_settings {
    enum scanner_mode { DIRECT = 1, WAIT, ALWAYS_READY, QUICK, CONTINUOUS, MULTIFRAME };
    enum file_format { JPEG = 1, PNM, TIFF, PDF, BMP, PNG };
    enum compression { NONE = 1, COMPRESSED };
    enum colours { TRUECOLOR = 1, INDEXED, GRAYSCALE, PHOTO, LINEART };

    int split_mode = DRX_SPLIT_OFF;
    int split_start_page = 1; // 1 left, 2 right
    int scan_mode = 0;        // scanner_mode
    int double_side = 0;
    int format = 0, tiff_compression = 0, pdf_compression = 0, colour_mode = 0;

    int split_count() const { return split_mode == DRX_SPLIT_AUTO ? 2 : 1; }
    // The parameters of a TIFF that holds what the PDF does.
    const char *tiff_parameters() const;

    // As info files have them, for those who make a PDF of the image. Below 0: not known.
    int pdf_colormode() const;
    int pdf_compr() const;
};

drx_scan_settings drx_scan_evaluate(const std::string &settings);
