#pragma once

#include "pdf_pages.h"

#include <stop_token>

struct compr_settings {
    bool compr = false;
    int resample = 0;      // dots per inch; 0: as they are
    std::string converter; // ImageMagick's convert; empty: the one found
    std::stop_token stop = {};
};

// Has the page's image coded in less space, or with fewer pixels, by ImageMagick. The new file is in the work
// folder; empty: the image suits as it is. Throws std::runtime_error when it fails.
std::string pdfassemble_compr(const page_file &page, const compr_settings &settings, work_folder &work);
