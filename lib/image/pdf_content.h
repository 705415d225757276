#pragma once

#ifndef POINTERHOLDER_TRANSITION
#define POINTERHOLDER_TRANSITION 4 // libqpdf hands out standard smart pointers only
#endif

#include <qpdf/QPDFObjectHandle.hh>
#include <qpdf/QPDFPageObjectHelper.hh>

// The one picture that a page of a PDF file consists of.
struct pdf_picture {
    QPDFObjectHandle stream, colours; // and what its samples mean
    int orientation = 1;              // how it lies in its data, as TIFF counts
    double width = 0, height = 0;     // of the upright page that it fills, in its units
    bool has_text = false;            // behind it, as text recognition leaves it
};

// Throws std::runtime_error, which tells why, for a page that shows anything else, or only a part of its
// picture: taken for the page, the picture would lose a text, or show what was covered.
pdf_picture pdf_picture_of(QPDFPageObjectHelper page);
