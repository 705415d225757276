/*
 * Turns rows of ink pixels into red, green and blue. The constructor tries to build an lcms
 * transform from the profile and leaves transform_ null if the bytes do not open or are not for
 * CMYK. convert goes by that pointer alone and, when it is null, multiplies the inks out itself.
 */
#include "image/img_inks.h"

#include <lcms2.h>

using icc_profile = std::unique_ptr<void, cmsBool (*)(cmsHPROFILE)>;

img_inks::img_inks(std::string_view profile, const pixels &from)
    : from_(from), transform_(nullptr, cmsDeleteTransform)
{
    const icc_profile own(cmsOpenProfileFromMem(profile.data(), static_cast<cmsUInt32Number>(profile.size())),
                          cmsCloseProfile);
    if (!own || cmsGetColorSpace(own.get()) != cmsSigCmykData)
        return;
    const icc_profile screen(cmsCreate_sRGBProfile(), cmsCloseProfile);
    const auto extra = static_cast<cmsUInt32Number>(from.samples - 4),
               bytes = static_cast<cmsUInt32Number>(from.bits / 8);
    const cmsUInt32Number layout = COLORSPACE_SH(PT_CMYK) | EXTRA_SH(extra) | CHANNELS_SH(4) |
                                   BYTES_SH(bytes) | FLAVOR_SH(from.zero_is_all ? 1u : 0u);
    transform_.reset(cmsCreateTransform(own.get(), layout, screen.get(), TYPE_RGB_8,
                                        INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_BLACKPOINTCOMPENSATION));
}

void img_inks::convert(const uint8_t *from, uint8_t *rgb, int count) const
{
    if (transform_)
        return cmsDoTransform(transform_.get(), from, rgb, static_cast<cmsUInt32Number>(count));
    const int flip = from_.zero_is_all ? 0 : 0xff;
    // Light left by a colour is scaled by the light left by black: with zero_is_all unset, cyan 51
    // and black 0 leave 204 and 255, so red is 204 * 255 / 255 = 204. Dividing by 257 takes 65535
    // to exactly 255.
    const auto paper = [&](int sample) { // what the ink leaves of it
        return (from_.bits == 16 ? reinterpret_cast<const uint16_t *>(from)[sample] / 257 : from[sample]) ^
               flip;
    };
    for (int i = 0; i < count; ++i, from += from_.samples * from_.bits / 8)
        for (int ink = 0; ink < 3; ++ink)
            *rgb++ = static_cast<uint8_t>(paper(ink) * paper(3) / 255);
}
