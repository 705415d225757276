#pragma once

#include <array>
#include <cstdint>

// Pixels of lightness and two colour axes (CIE L*a*b*) as red, green and blue. What is white there is white
// here.
class img_lab
{
public:
    struct pixels {
        int bits = 8;            // of a sample: 8 or 16
        int samples = 3;         // further ones are passed over
        bool axes_signed = true; // as TIFF counts them by itself; else as colour profiles do
        std::array<double, 2> white = {.3457, .3585}; // x and y of the light it is meant for: by itself D50
    };
    explicit img_lab(const pixels &from);

    void convert(const uint8_t *from, uint8_t *rgb, int count) const;

private:
    pixels from_;
    double matrix_[3][3] = {};        // from parts of white to red, green and blue
    std::array<uint8_t, 4097> curve_; // of screens
};
