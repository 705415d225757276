/*
 * Reads, builds and applies ICC colour profiles with Little CMS. Questions about a profile open it
 * afresh from its bytes, and new profiles are handed out as the bytes of a version 2 file.
 * icc_matters and icc_apply share one cached transform to the colours of a screen, so asking first
 * costs no second build if the picture has as many samples as the profile. A null transform means
 * that there is nothing to change, and icc_apply then leaves the picture alone.
 */
#include "image/icc_profile.h"

#include "image/img_reader.h"
#include "platform/at_once.h"

#include <algorithm>
#include <lcms2.h>
#include <mutex>
#include <vector>

namespace
{

using profile_ptr = std::unique_ptr<void, cmsBool (*)(cmsHPROFILE)>;
using curve_ptr = std::unique_ptr<cmsToneCurve, void (*)(cmsToneCurve *)>;
using transform_ptr = std::shared_ptr<void>;

profile_ptr open(std::string_view bytes)
{
    return {cmsOpenProfileFromMem(bytes.data(), static_cast<cmsUInt32Number>(bytes.size())), cmsCloseProfile};
}

int samples_of(cmsHPROFILE profile)
{
    switch (profile ? cmsGetColorSpace(profile) : cmsSigXYZData) {
    case cmsSigGrayData: return 1;
    case cmsSigRgbData: return 3;
    case cmsSigCmykData: return 4;
    default: return 0;
    }
}

// As a file of version 2. Empty: no memory.
std::string save(cmsHPROFILE profile, const char *name)
{
    const std::unique_ptr<cmsMLU, void (*)(cmsMLU *)> text(cmsMLUalloc(nullptr, 1), cmsMLUfree);
    cmsMLUsetASCII(text.get(), "en", "US", name);
    // The library chooses the encoding of a tag by the profile's version, so the version is set
    // before the description is written.
    cmsSetProfileVersion(profile, 2.1);
    cmsWriteTag(profile, cmsSigProfileDescriptionTag, text.get());
    cmsUInt32Number size = 0;
    // Without a buffer the call only tells the size that is needed; the second call fills the
    // string.
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::string bytes(size, '\0');
    return size > 0 && cmsSaveProfileToMem(profile, bytes.data(), &size) ? bytes : "";
}

profile_ptr screen(int samples)
{
    if (samples != 1)
        return {cmsCreate_sRGBProfile(), cmsCloseProfile};
    // The sRGB curve: levels from 0.04045 up become ((level + 0.055) / 1.055) to the power of 2.4,
    // lower ones are divided by 12.92. A level of 0.5 gives about 0.214.
    const cmsFloat64Number curve[] = {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
    const curve_ptr of_srgb(cmsBuildParametricToneCurve(nullptr, 4, curve), cmsFreeToneCurve);
    return {cmsCreateGrayProfile(cmsD50_xyY(), of_srgb.get()), cmsCloseProfile};
}

// Null: the profile does not suit such pixels, or what they look like is the same on a screen.
transform_ptr make_transform(std::string_view bytes, int samples)
{
    const profile_ptr own = open(bytes);
    if (samples_of(own.get()) != samples)
        return nullptr;
    const cmsUInt32Number pixel = samples == 1 ? TYPE_GRAY_8 : TYPE_RGB_8;
    // NOCACHE lets several threads use one transform at the same time, as the bands in icc_apply
    // may. The deleter tests for null because a shared_ptr, unlike a unique_ptr, calls it for a
    // null pointer too.
    transform_ptr transform(cmsCreateTransform(own.get(), pixel, screen(samples).get(), pixel,
                                               INTENT_RELATIVE_COLORIMETRIC,
                                               cmsFLAGS_BLACKPOINTCOMPENSATION | cmsFLAGS_NOCACHE),
                            [](void *made) { made ? cmsDeleteTransform(made) : void(); });
    if (!transform)
        return nullptr;
    // The transform is tried on 5 * 5 * 5 = 125 colours, 375 bytes, which count as 375 pixels when
    // the samples are grey. If no byte moves by more than 2, it is dropped: 128 may become 130,
    // but 131 keeps the transform.
    constexpr int LEVELS[] = {0, 51, 128, 204, 255}, SEEN = 2;
    std::string colours;
    for (const int red : LEVELS)
        for (const int green : LEVELS)
            for (const int blue : LEVELS)
                for (const int level : {red, green, blue})
                    colours += static_cast<char>(level);
    std::string shown(colours.size(), '\0');
    cmsDoTransform(transform.get(), colours.data(), shown.data(),
                   static_cast<cmsUInt32Number>(colours.size()) / static_cast<cmsUInt32Number>(samples));
    const bool same = std::ranges::equal(colours, shown, [](char one, char other) {
        return std::abs(static_cast<uint8_t>(one) - static_cast<uint8_t>(other)) <= SEEN;
    });
    return same ? nullptr : transform;
}

// The pages of a job have one profile, and each of its transforms takes as long as a small picture.
transform_ptr to_screen(std::string_view bytes, int samples)
{
    static std::mutex turn;
    static std::string last;
    static int last_samples;
    static transform_ptr made;
    const std::scoped_lock lock(turn);
    // A null result is remembered as well, so a profile that changes nothing is tested once and
    // not for every page. Callers get a shared pointer, so a transform still in use outlives its
    // replacement here.
    if (last != bytes || last_samples != samples) {
        made = make_transform(bytes, samples);
        last = bytes;
        last_samples = samples;
    }
    return made;
}

} // namespace

int icc_samples(std::string_view profile) { return profile.empty() ? 0 : samples_of(open(profile).get()); }

bool icc_is_of_scanner(std::string_view profile)
{
    const profile_ptr opened = open(profile);
    return opened && cmsGetDeviceClass(opened.get()) == cmsSigInputClass;
}

double icc_version(std::string_view profile)
{
    const profile_ptr opened = open(profile);
    return opened ? cmsGetProfileVersion(opened.get()) : 0;
}

std::string icc_srgb() { return save(screen(3).get(), "sRGB IEC61966-2.1"); }

std::string icc_to_version_2(std::string_view profile)
{
    constexpr cmsTagSignature TAGS[] = {
        cmsSigMediaWhitePointTag, cmsSigRedColorantTag, cmsSigGreenColorantTag, cmsSigBlueColorantTag,
        cmsSigRedTRCTag,          cmsSigGreenTRCTag,    cmsSigBlueTRCTag,       cmsSigGrayTRCTag};
    const profile_ptr own = open(profile);
    if (!own || cmsGetProfileVersion(own.get()) < 3 || cmsIsTag(own.get(), cmsSigAToB0Tag) ||
        cmsGetPCS(own.get()) != cmsSigXYZData)
        return std::string(profile);
    const profile_ptr made(cmsCreateProfilePlaceholder(nullptr), cmsCloseProfile);
    cmsSetDeviceClass(made.get(), cmsGetDeviceClass(own.get()));
    cmsSetColorSpace(made.get(), cmsGetColorSpace(own.get()));
    cmsSetPCS(made.get(), cmsSigXYZData);
    // As in save, the version has to stand before the tags are written.
    cmsSetProfileVersion(made.get(), 2.1);
    for (const cmsTagSignature tag : TAGS)
        if (void *value = cmsReadTag(own.get(), tag))
            cmsWriteTag(made.get(), tag, value);
    char name[100] = "";
    cmsGetProfileInfoASCII(own.get(), cmsInfoDescription, "en", "US", name, sizeof name);
    const std::string older = save(made.get(), name);
    // The new profile is opened once more as a test. If it cannot be read back, the caller gets
    // the old one.
    return icc_samples(older) ? older : std::string(profile);
}

std::string icc_calibrated(const icc_calibration &colours, int samples)
{
    // Turns X, Y, Z into x, y and brightness: 0.9505, 1, 1.089 has the sum 3.0395 and becomes x
    // 0.3127, y 0.3290. Without a positive Y all stays 0, which is_known takes for missing, so an
    // icc_calibration whose white is not filled in gives no profile.
    const auto place = [](const double *from) {
        const cmsCIEXYZ xyz = {from[0], from[1], from[2]};
        cmsCIExyY colour = {};
        if (xyz.Y > 0)
            cmsXYZ2xyY(&colour, &xyz);
        return colour;
    };
    const cmsCIExyY white = place(colours.white);
    const cmsCIExyYTRIPLE primaries = {place(&colours.primaries[0]), place(&colours.primaries[3]),
                                       place(&colours.primaries[6])};
    const auto is_known = [](const cmsCIExyY &colour) { return colour.y > 0; };
    const bool are_known =
        samples == 1 || (is_known(primaries.Red) && is_known(primaries.Green) && is_known(primaries.Blue));
    if (!is_known(white) || !are_known)
        return {};
    // The vector may move its pointers while it grows, but not the curves they own, so the plain
    // pointers in `curves` stay valid.
    std::vector<curve_ptr> owned;
    cmsToneCurve *curves[3];
    std::ranges::transform(colours.gamma, curves, [&](double gamma) {
        return owned.emplace_back(cmsBuildGamma(nullptr, gamma), cmsFreeToneCurve).get();
    });
    const profile_ptr made(samples == 1 ? cmsCreateGrayProfile(&white, curves[0])
                                        : cmsCreateRGBProfile(&white, &primaries, curves),
                           cmsCloseProfile);
    return made ? save(made.get(), "Calibrated") : "";
}

std::string icc_profile_of(const std::string &image)
{
    img_file file;
    const img_reader *reader = img_file_open(image.c_str(), file) ? img_reader_of(file.format) : nullptr;
    return reader && reader->profile ? reader->profile(file) : "";
}

bool icc_matters(std::string_view profile) { return to_screen(profile, icc_samples(profile)) != nullptr; }

void icc_apply(std::string_view profile, clv_img &picture)
{
    const transform_ptr transform = profile.empty() ? nullptr : to_screen(profile, picture.bytes_per_pixel());
    if (!transform)
        return;
    constexpr int BAND = 64;
    // Bands share no rows, so each can be converted in place on its own. A height of 200 gives
    // (200 + 63) / 64 = 4 bands, the last with rows 192 to 199.
    at_once(static_cast<size_t>((picture.height + BAND - 1) / BAND), [&](size_t band) {
        const int top = static_cast<int>(band) * BAND;
        for (int y = top; y < std::min(top + BAND, picture.height); ++y)
            cmsDoTransform(transform.get(), picture.row(y), picture.row(y),
                           static_cast<cmsUInt32Number>(picture.width));
    });
    for (uint32_t &colour : picture.palette) {
        uint8_t pixel[] = {static_cast<uint8_t>(colour >> 16), static_cast<uint8_t>(colour >> 8),
                           static_cast<uint8_t>(colour)};
        cmsDoTransform(transform.get(), pixel, pixel, 1);
        colour = static_cast<uint32_t>(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
    }
}
