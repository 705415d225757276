/*
 * Copies tags from one TIFF page to another and answers questions about a page's profile and inks.
 * libtiff passes values through untyped arguments, so cpTag asks for each field's description and
 * picks the helper whose C types fit it. tiff_copy_tags runs cpTag over the fields and then
 * handles colour tables, inks and orientation, which need calls of their own. Size, depth,
 * compression and photometric are not copied by it and must be set by the caller.
 */
#include "image/tiff_tags.h"

#include <algorithm>
#include <cstring>

namespace
{

// The fields that libtiff keeps apart from a page's list of further tags.
constexpr uint32_t LISTED_APART[] = {
    TIFFTAG_SUBFILETYPE,        TIFFTAG_THRESHHOLDING,   TIFFTAG_MINSAMPLEVALUE,   TIFFTAG_MAXSAMPLEVALUE,
    TIFFTAG_XRESOLUTION,        TIFFTAG_YRESOLUTION,     TIFFTAG_RESOLUTIONUNIT,   TIFFTAG_XPOSITION,
    TIFFTAG_YPOSITION,          TIFFTAG_HALFTONEHINTS,   TIFFTAG_EXTRASAMPLES,     TIFFTAG_SAMPLEFORMAT,
    TIFFTAG_SMINSAMPLEVALUE,    TIFFTAG_SMAXSAMPLEVALUE, TIFFTAG_YCBCRSUBSAMPLING, TIFFTAG_YCBCRPOSITIONING,
    TIFFTAG_REFERENCEBLACKWHITE};

// libtiff writes through the pointer with the field's own width, so a `type` too narrow would let
// it overwrite memory beside `value`.
template <class type>
void copy_value(TIFF *source, TIFF *output, uint32_t tag)
{
    type value{};
    if (TIFFGetField(source, tag, &value))
        TIFFSetField(output, tag, value);
}

// The count has 16 or 32 bits depending on the field. The values stay the source's, and libtiff
// makes the output's copy.
template <class type>
void copy_array(TIFF *source, TIFF *output, uint32_t tag)
{
    type count = 0;
    void *values = nullptr;
    if (TIFFGetField(source, tag, &count, &values))
        TIFFSetField(output, tag, count, values);
}

void copy_pair(TIFF *source, TIFF *output, uint32_t tag)
{
    uint16_t first, second;
    if (TIFFGetField(source, tag, &first, &second))
        TIFFSetField(output, tag, first, second);
}

// Tags that libtiff does not know are declared to the output as they stand in the source.
void declare(TIFF *output, uint32_t tag, TIFFDataType type)
{
    // libtiff keeps this pointer and not a copy of the name, so it has to outlive the call.
    static char name[] = "Private";
    const TIFFFieldInfo info = {tag, TIFF_VARIABLE2, TIFF_VARIABLE2, type, FIELD_CUSTOM, 1, 1, name};
    if (!TIFFFindField(output, tag, TIFF_ANY))
        TIFFMergeFieldInfo(output, &info, 1);
}

void copy_colour_tables(TIFF *source, TIFF *output)
{
    for (uint32_t tag : {TIFFTAG_COLORMAP, TIFFTAG_TRANSFERFUNCTION}) {
        // A transfer function may have just one curve, so the other pointers start as null and not
        // as garbage. libtiff works out the tables' length from the output's bits per sample,
        // which must be set by now.
        uint16_t *red = nullptr, *green = nullptr, *blue = nullptr;
        if (TIFFGetField(source, tag, &red, &green, &blue))
            TIFFSetField(output, tag, red, green, blue);
    }
}

void copy_inks(TIFF *source, TIFF *output)
{
    uint16_t count;
    const char *names;
    if (!TIFFGetField(source, TIFFTAG_NUMBEROFINKS, &count))
        return;
    TIFFSetField(output, TIFFTAG_NUMBEROFINKS, count);
    if (!TIFFGetField(source, TIFFTAG_INKNAMES, &names))
        return;
    const char *end = names; // the names follow one another, a zero after each
    // For Cyan, Magenta, Yellow and Black this gives 5 + 8 + 7 + 6 = 26 bytes with the zeros,
    // while strlen alone would stop after the first name.
    for (int i = 0; i < count; ++i)
        end += strlen(end) + 1;
    TIFFSetField(output, TIFFTAG_INKNAMES, static_cast<int>(end - names), names);
}

} // namespace

void cpTag(TIFF *source, TIFF *output, uint32_t tag)
{
    const TIFFField *field = TIFFFindField(source, tag, TIFF_ANY);
    if (!field)
        return;
    // libtiff hands out each field in a form of its own.
    const TIFFDataType type = TIFFFieldDataType(field);
    const int count = TIFFFieldReadCount(field), size = TIFFFieldSetGetSize(field);
    // Copied as a number, it would point to some unrelated place in the output.
    if (type == TIFF_IFD || type == TIFF_IFD8) // a place in the source file
        return;
    if (TIFFFieldIsAnonymous(field))
        declare(output, tag, type);

    if (TIFFFieldPassCount(field))
        return TIFFFieldSetGetCountSize(field) == 2 ? copy_array<uint16_t>(source, output, tag)
                                                    : copy_array<uint32_t>(source, output, tag);
    // Two shorts that are handed out one by one, through two pointers, and not as an array.
    if (type == TIFF_SHORT && count == 2 && size == 4)
        return copy_pair(source, output, tag);
    // Strings and arrays of a fixed length come as a single pointer, whatever their elements are.
    if (type == TIFF_ASCII || count > 1)
        return copy_value<void *>(source, output, tag);
    const bool real = type == TIFF_RATIONAL || type == TIFF_SRATIONAL || type == TIFF_FLOAT ||
                      type == TIFF_DOUBLE || type == TIFF_ANY;
    // The size is that of the C value, not of the one in the file: a rational takes 8 bytes there
    // but may be handed out as a float of 4. Integers and reals of one size need different types,
    // as they are passed differently.
    switch (size) {
    case 1: return copy_value<uint8_t>(source, output, tag);
    case 2: return copy_value<uint16_t>(source, output, tag);
    case 4: return real ? copy_value<float>(source, output, tag) : copy_value<uint32_t>(source, output, tag);
    default:
        return real ? copy_value<double>(source, output, tag) : copy_value<uint64_t>(source, output, tag);
    }
}

std::string tiff_profile(TIFF *page)
{
    uint32_t size = 0;
    const char *profile = nullptr;
    // A profile is binary and may contain zeros, so its length is passed along. No profile gives
    // an empty string.
    return TIFFGetField(page, TIFFTAG_ICCPROFILE, &size, &profile) ? std::string(profile, size) : "";
}

bool tiff_has_inks(TIFF *page)
{
    // Separated pages may hold other inks than CMYK, so the ink set is asked for too; CMYK is what
    // TIFF assumes without that tag.
    return tiff_tag(page, TIFFTAG_PHOTOMETRIC, uint16_t{PHOTOMETRIC_MINISWHITE}) == PHOTOMETRIC_SEPARATED &&
           tiff_tag(page, TIFFTAG_INKSET, uint16_t{INKSET_CMYK}) == INKSET_CMYK;
}

void tiff_copy_texts(TIFF *source, TIFF *output)
{
    for (const uint32_t tag : {TIFFTAG_DOCUMENTNAME, TIFFTAG_IMAGEDESCRIPTION, TIFFTAG_MAKE, TIFFTAG_MODEL,
                               TIFFTAG_SOFTWARE, TIFFTAG_DATETIME, TIFFTAG_ARTIST, TIFFTAG_HOSTCOMPUTER,
                               TIFFTAG_COPYRIGHT, TIFFTAG_XMLPACKET, TIFFTAG_PHOTOSHOP, TIFFTAG_RICHTIFFIPTC})
        cpTag(source, output, tag);
}

void tiff_copy_tags(TIFF *source, TIFF *output, std::span<const uint32_t> except)
{
    auto copy = [&](uint32_t tag) {
        if (std::find(except.begin(), except.end(), tag) == except.end())
            cpTag(source, output, tag);
    };
    std::for_each(std::begin(LISTED_APART), std::end(LISTED_APART), copy);
    for (int i = 0; i < TIFFGetTagListCount(source); ++i)
        copy(TIFFGetTagListEntry(source, i));
    // These two ignore `except`. They follow the loops because libtiff needs the number of extra
    // samples to tell how many transfer curves there are.
    copy_colour_tables(source, output);
    copy_inks(source, output);

    // The pixels stay where they are, so what a viewer has to do with them stays too.
    uint16_t orientation = ORIENTATION_TOPLEFT;
    // Written even if the source leaves it out, with the default that TIFF gives it.
    TIFFGetFieldDefaulted(source, TIFFTAG_ORIENTATION, &orientation);
    TIFFSetField(output, TIFFTAG_ORIENTATION, orientation);
}
