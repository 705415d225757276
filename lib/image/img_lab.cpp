/*
 * Takes L*a*b* pixels to sRGB by way of XYZ. The constructor does the costly part once: matrix_
 * joins the change of white to the step from XYZ to linear sRGB, and curve_ holds the screen's
 * gamma. convert then needs only cubes, a matrix product and a table lookup for a pixel.
 */
#include "image/img_lab.h"

#include <algorithm>
#include <cmath>
#include <lcms2.h>

img_lab::img_lab(const pixels &from) : from_(from)
{
    constexpr double SRGB[3][3] = {{3.2404542, -1.5371385, -0.4985314},
                                   {-0.9692660, 1.8760108, 0.0415560},
                                   {0.0556434, -0.2040259, 1.0572252}};
    cmsCIEXYZ white, day; // that of sRGB
    const cmsCIExyY own = {from.white[0], from.white[1], 1}, of_srgb = {.3127, .3290, 1};
    cmsxyY2XYZ(&white, &own);
    cmsxyY2XYZ(&day, &of_srgb);
    // The adaptation is linear, so sending X, Y and Z of the white through it one at a time gives
    // the three columns of the matrix. Added up they give daylight white, which is why L* 100
    // without colour comes out as white.
    const cmsCIEXYZ parts[] = {{white.X, 0, 0}, {0, white.Y, 0}, {0, 0, white.Z}};
    for (int part = 0; part < 3; ++part) {
        cmsCIEXYZ seen; // by daylight
        cmsAdaptToIlluminant(&seen, &white, &day, &parts[part]);
        for (int colour = 0; colour < 3; ++colour)
            matrix_[colour][part] =
                SRGB[colour][0] * seen.X + SRGB[colour][1] * seen.Y + SRGB[colour][2] * seen.Z;
    }
    for (size_t i = 0; i < curve_.size(); ++i) {
        const double light = static_cast<double>(i) / static_cast<double>(curve_.size() - 1);
        const double level = light <= 0.0031308 ? 12.92 * light : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
        curve_[i] = static_cast<uint8_t>(std::lround(level * 255));
    }
}

void img_lab::convert(const uint8_t *from, uint8_t *rgb, int count) const
{
    const bool deep = from_.bits == 16;
    const auto *words = reinterpret_cast<const uint16_t *>(from);
    // 8 bits tell whole steps of an axis, 16 bits 256 parts of each.
    const auto axis = [&](int at) {
        const int middle = deep ? 0x8000 : 0x80, value = deep ? words[at] : from[at];
        // Signed, 0xff becomes 0x7f - 0x80 = -1; as profiles count, 0x80 is the zero and 0xff
        // becomes 127.
        return (from_.axes_signed ? (value ^ middle) - middle : value - middle) / (deep ? 256.0 : 1.0);
    };
    const double brightest = !deep ? 0xff : from_.axes_signed ? 0xffff : 0xff00;
    // The inverse of the CIE curve: a cube, with a straight line near black.
    const auto part = [](double root) {
        return root > 6.0 / 29 ? root * root * root : (root - 4.0 / 29) * 108 / 841;
    };
    for (int i = 0, at = 0; i < count; ++i, at += from_.samples) {
        const double y = ((deep ? words[at] : from[at]) * 100 / brightest + 16) / 116;
        const double parts[] = {part(y + axis(at + 1) / 500), part(y), part(y - axis(at + 2) / 200)};
        for (const auto &colour : matrix_) {
            // The clamp keeps colours outside sRGB within the table: light 1 gives index 4096, the
            // last.
            const double light = colour[0] * parts[0] + colour[1] * parts[1] + colour[2] * parts[2];
            *rgb++ = curve_[static_cast<size_t>(std::clamp(light, 0.0, 1.0) * (curve_.size() - 1) + 0.5)];
        }
    }
}
