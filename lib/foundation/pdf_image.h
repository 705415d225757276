#pragma once

#include "foundation/pdfassemble.h"

#include <optional>
#include <string>
#include <vector>

// The one image of a scanned page that came as a PDF file.
struct pdf_image {
    pdf_page page; // as pdfassemble_new_page takes it: sizes, colours and coding; `palette` holds its colours
    std::vector<pdf_palette_entry> palette;
    std::string data; // coded as page.filter says; of PDF_DCT a whole JPEG file

    pdf_image() = default;
    pdf_image(pdf_image &&) = default;
    pdf_image &operator=(pdf_image &&) = default;
};

// JPEG and Group 4 data comes byte for byte as it lies in the file; everything else is as good as before.
// Nothing when the file holds more or less than one image, or one that no page can show; why is told on
// standard error.
std::optional<pdf_image> image_via_pdfimages(const char *path);
