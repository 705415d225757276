#pragma once

#include "image/clv_img.h"

#include <memory>
#include <string>
#include <string_view>

// Colour profiles (ICC), which tell what the samples of a picture look like. Cameras and many scanners have
// colours that a screen does not: without its profile, such a picture is dull.

// How many samples a pixel has that it is for: 1 grey, 3 red, green and blue, 4 inks. 0: damaged, or for
// others.
int icc_samples(std::string_view profile);
// It tells what colours a scanner or a camera has seen. Many of these are of no use for other pictures: nobody
// can convert to them.
bool icc_is_of_scanner(std::string_view profile);
// The version of the standard that it follows. PDF/A-1 knows none from 3 on.
double icc_version(std::string_view profile);

std::string icc_srgb(); // what pictures without a profile are taken for; of version 2
// The same colours in version 2, unless they need tables of their own: the profile as it is.
std::string icc_to_version_2(std::string_view profile);

// Colours that are told in numbers: the white and the primaries by their X, Y and Z, one after the other.
struct icc_calibration {
    double white[3] = {}, gamma[3] = {1, 1, 1}, primaries[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
};
std::string icc_calibrated(const icc_calibration &colours, int samples); // empty: there are no such colours

// The image file's own; empty: none.
std::string icc_profile_of(const std::string &image);

// Makes of a picture with these colours one of sRGB, or grey as on screens.
void icc_apply(std::string_view profile, clv_img &picture);
// Whether that changes anything that can be seen.
bool icc_matters(std::string_view profile);
