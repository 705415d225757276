#pragma once

#include "image/pdfassemble.h"

#include <optional>
#include <string>
#include <vector>

// The image of a scanned page that came as a PDF file of its own.
struct pdf_image {
    pdf_page page;                          // as pdfassemble_new_page takes it: sizes, colours and coding
    std::vector<pdf_palette_entry> palette; // what page.palette shows
    double x_dpi = 0, y_dpi = 0;            // as it lies in its data: dots per inch on the page that it fills
    std::string icc_profile;                // of its colours; empty: none
    std::string data;                       // coded as page.filter says; of PDF_DCT a whole JPEG file

    pdf_image() = default;
    pdf_image(pdf_image &&) = default;
    pdf_image &operator=(pdf_image &&) = default;
};

// JPEG and Group 4 data comes byte for byte as it lies in the file, other data with the same pixels. Nothing
// when the file does not hold exactly one page, all of it one picture, or is damaged; standard error tells
// why.
std::optional<pdf_image> image_via_pdfimages(const char *path);

// How many pages a document has; 0 for what is none.
size_t pdf_page_count(const char *path);
