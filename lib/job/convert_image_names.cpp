/*
 * Turns ImageMagick's enumeration numbers into the words that are written to info files, by
 * looking a number up in one constant table for its property. The four functions keep no state and
 * can be called in any order. They share the lookup and the word for a number that has no row, so
 * a new number needs only a new row.
 */
#include "foundation/name_table.h"
#include "image/magick.h"
#include "job/convert_image.h"

namespace
{

// The library's own number for an undefined resolution has no row and so gets the fallback word.
constexpr name_id DPI_UNITS[] = {
    {"inch", PixelsPerInchResolution},
    {"cm", PixelsPerCentimeterResolution},
};

constexpr name_id ENDIANS[] = {
    {"LSB", LSBEndian},
    {"MSB", MSBEndian},
};

// Case matters in these words: "RGB" and "sRGB" are different colour spaces, as are "GRAY" and
// "LinearGRAY".
constexpr name_id COLORSPACES[] = {
    {"CMY", CMYColorspace},
    {"CMYK", CMYKColorspace},
    {"GRAY", GRAYColorspace},
    {"HCL", HCLColorspace},
    {"HCLp", HCLpColorspace},
    {"HSB", HSBColorspace},
    {"HSI", HSIColorspace},
    {"HSL", HSLColorspace},
    {"HSV", HSVColorspace},
    {"HWB", HWBColorspace},
    {"Lab", LabColorspace},
    {"LCH", LCHColorspace},
    {"LCHab", LCHabColorspace},
    {"LCHuv", LCHuvColorspace},
    {"Logo", LogColorspace},
    {"LMS", LMSColorspace},
    {"Luv", LuvColorspace},
    {"OHTA", OHTAColorspace},
    {"Rec601YCbCr", Rec601YCbCrColorspace},
    {"Rec709YCbCr", Rec709YCbCrColorspace},
    {"RGB", RGBColorspace},
    {"scRGB", scRGBColorspace},
    {"sRGB", sRGBColorspace},
    {"Transparent", TransparentColorspace},
    {"xyY", xyYColorspace},
    {"XYZ", XYZColorspace},
    {"YCbCr", YCbCrColorspace},
    {"YCC", YCCColorspace},
    {"YDbDr", YDbDrColorspace},
    {"YIQ", YIQColorspace},
    {"YPbPr", YPbPrColorspace},
    {"YUV", YUVColorspace},
    {"LinearGRAY", LinearGRAYColorspace},
};

// "No" and "Undefined" say different things: an image that is known to be uncompressed gives "No",
// while a number without a row gives "Undefined".
constexpr name_id COMPRESSIONS[] = {
    {"B44A", B44ACompression},
    {"B44", B44Compression},
    {"BZip", BZipCompression},
    {"DXT1", DXT1Compression},
    {"DXT3", DXT3Compression},
    {"DXT5", DXT5Compression},
    {"Fax", FaxCompression},
    {"Group4", Group4Compression},
    {"JBIG1", JBIG1Compression},
    {"JBIG2", JBIG2Compression},
    {"JPEG2000", JPEG2000Compression},
    {"JPEG", JPEGCompression},
    {"Lossless", LosslessJPEGCompression},
    {"LZW", LZWCompression},
    {"No", NoCompression},
    {"Piz", PizCompression},
    {"Pxr24", Pxr24Compression},
    {"RLE", RLECompression},
    {"Zip", ZipCompression},
    {"ZipS", ZipSCompression},
    {"Zstd", ZstdCompression},
    {"WebP", WebPCompression},
};

// Shared by all four lookups, so that a reader of info files has one word to test for.
constexpr const char *UNDEFINED = "Undefined";

} // namespace

const char *convert_image_get_dpi_unit_str(int units) { return trans_id_str(DPI_UNITS, units, UNDEFINED); }
const char *convert_image_get_endian_str(int endian) { return trans_id_str(ENDIANS, endian, UNDEFINED); }

const char *convert_image_get_colorspace_str(int colorspace)
{
    return trans_id_str(COLORSPACES, colorspace, UNDEFINED);
}

const char *convert_image_get_compression_str(int compression)
{
    return trans_id_str(COMPRESSIONS, compression, UNDEFINED);
}
