#pragma once

#include "image/clv_tiff.h"
#include "image/pdfassemble.h"
#include "work_folder.h"

struct page_file {
    std::string image;
    std::string info; // the image's info file, for the resolution that the image itself cannot tell
};

// Adds the image as a page of its own size. JPEG and Group 4 data goes in as it is coded, other pixels stay
// as they are. Throws std::exception when that cannot be, perhaps with the page already begun.
// Gives the page as TIFF when nobody has read its data yet.
clv_tiff add_page(pdfassemble &pdf, const page_file &page, work_folder &work);
