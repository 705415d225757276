#pragma once

#include "foundation/meta.h"

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>

// Writes a PDF document of scanned pages, one image a page, front to back. Image data goes into the file as
// it comes and as it is coded, and is never kept: memory stays flat however long the document gets.
//
//     replace_file(path, [&](FILE *out) {
//         try {
//             auto pdf = pdfassemble_start(out);
//             pdfassemble_new_page(*pdf, {.width = 595, .height = 842, .image_width = 2480,
//                                         .image_height = 3508, .filter = PDF_DCT});
//             pdfassemble_write_file(*pdf, jpeg);
//             pdfassemble_page_end(*pdf);
//             pdfassemble_finish(*pdf);
//             return 0;
//         } catch (const pdfassemble_error &error) {
//             ...
//             return 1; // nothing appears under `path`
//         }
//     });
class pdfassemble;

// Thrown by every call that takes a document: a write that failed, a call out of order, a page that no viewer
// could show. The text says which. When a page fails, pdfassemble_page_drop saves the pages before it; when
// writing has failed, every later call fails too.
struct pdfassemble_error : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The colours of an image, as page info files number them.
enum pdf_colour : int {
    PDF_GREY = 0,    // and every number not named here
    PDF_RGB = 1,     // also 9; by an ICC profile, if there is one
    PDF_BILEVEL = 2, // also 3 and 8
    PDF_PALETTE = 6,
    PDF_SRGB = 10, // never by the ICC profile
};

// How the image data is coded.
enum pdf_filter {
    PDF_RAW,       // rows padded to whole bytes, 16-bit samples high byte first
    PDF_G4,        // CCITT Group 4, the whole image as one strip, high bit first
    PDF_LZW,       // the whole image as one strip, no predictor; no document with it is PDF/A
    PDF_FLATE,     // the whole image as one strip, no predictor
    PDF_DCT,       // a JPEG file
    PDF_RUNLENGTH, // PackBits
    PDF_PNG,       // as PNG files have it: Flate, each row with a predictor of its own
};

struct pdf_palette_entry {
    uint8_t blue, green, red, unused;
};

struct pdf_page {
    unsigned width = 0, height = 0;             // of the page, in points: pixels * 72 / dpi
    unsigned image_width = 0, image_height = 0; // in pixels, as it lies in its data
    int colour = PDF_RGB;                       // of pdf_colour
    pdf_filter filter = PDF_RAW;
    int bits = 0;               // a sample: 1, 2, 4, 8 or 16; 0: 1 for PDF_BILEVEL, else 8
    bool white_is_zero = false; // grey and bilevel: 0 is white, as in PBM and in TIFF's photometric 0
    std::span<const pdf_palette_entry> palette = {}; // PDF_PALETTE; none: a colour cube of 6 x 6 x 6
    double user_unit = 1;                            // of the page: 1/72 inch times this
    std::string_view icc_profile =
        {};              // of these colours; none, or none for them: the document's, if it has one
    int orientation = 1; // how the image lies in its data, as TIFF counts; it stands upright on the page
};

// Where an image of such an orientation lies on a page of 1 x 1, counted from the bottom left as in the
// image: (x, y) comes to (a x + c y + e, b x + d y + f).
struct pdf_place {
    double a, b, c, d, e, f;
};
pdf_place pdf_place_of(int orientation);

// Begins the document, with an ICC profile for its pages that bring none. One that is not for RGB is left
// out, which the log tells.
std::shared_ptr<pdfassemble> pdfassemble_start(FILE *out, std::string icc_profile = {});

void pdfassemble_new_page(pdfassemble &pdf, const pdf_page &page);
void pdfassemble_write_data(pdfassemble &pdf, const void *data, size_t size);
// All that is left of an open file. A read error throws.
void pdfassemble_write_file(pdfassemble &pdf, FILE *from);
void pdfassemble_page_end(pdfassemble &pdf);
// Takes the page begun last out of the document, which can then go on or be finished.
void pdfassemble_page_drop(pdfassemble &pdf);

// Any time before the end.
void pdfassemble_add_meta_item(pdfassemble &pdf, meta_item item);
// A ready XMP packet, embedded as it is in place of one made from the items. False: it cannot be read.
bool pdfassemble_set_xmp_file(pdfassemble &pdf, const char *path);

// Writes what makes the pages a document, and everything that `out` still buffers.
void pdfassemble_finish(pdfassemble &pdf);
