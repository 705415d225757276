#pragma once

#include "image/clv_tiff.h"

#include <cstdint>
#include <span>
#include <string>

// Copies one tag of the current page, if the source has it.
void cpTag(TIFF *source, TIFF *output, uint32_t tag);

std::string tiff_profile(TIFF *page); // ICC; empty: none

bool tiff_has_inks(TIFF *page);         // its pixels are cyan, magenta, yellow and black
bool tiff_has_known_pixels(TIFF *page); // else nobody here can show it, or make documents of it

// Copies what people and programs have noted about the page, whatever its pixels become.
void tiff_copy_texts(TIFF *source, TIFF *output);

// Copies everything that a page's tags tell, private ones too, but for its size, the way its pixels are coded
// and its number.
void tiff_copy_tags(TIFF *source, TIFF *output, std::span<const uint32_t> except);
