/*
 * Writes one computed picture as JPEG, TIFF, PNG, BMP, PNM and PDF files, so that tests can
 * compare what a loader returns with known values. A page is only sizes and formulas: a level is
 * worked out from a place, and lines of bytes are packed from the levels in the depth, channel
 * count and polarity a format needs. The writers take a path and options whose defaults give a
 * plain file, set up the header and then fetch the lines. The order of their library calls
 * matters, since some settings reset or depend on earlier ones.
 */
#pragma once

#include "image/clv_tiff.h"
#include "image/img_bmp.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <jpeglib.h>
#include <lcms2.h>
#include <png.h>
#include <string>
#include <vector>

// Image files for tests, all of the same page: it grows brighter to the right and bluer towards the bottom,
// and has a black corner at the lower left. So no mirrored, turned or inverted copy looks like it.

struct rgb {
    int red, green, blue;
};

struct test_page {
    int width = 100, height = 60;
    int alpha = 255; // of pictures with four channels

    // The edge of the corner runs from the upper left to the middle of the bottom. At y = 59 of
    // the usual page it takes x while 120 x < 5900, so 0 to 49; row 0 has no black at all.
    bool black(int x, int y) const { return int64_t{2} * x * height < int64_t{y} * width; }
    // From 100 at the left to 253 at x = 99. Cut to one bit, the page turns white at x = 19, where
    // the level first passes 128: 100 + 29.
    int gray(int x, int y) const { return black(x, y) ? 0 : 100 + x * 155 / width; }
    rgb color(int x, int y) const
    {
        return black(x, y) ? rgb{0, 0, 0} : rgb{gray(x, y), 200 - x * 100 / width, y * 255 / height};
    }
    int sample(int x, int y, int channel, int channels) const
    {
        const rgb c = color(x, y);
        return channels == 1 ? gray(x, y) : channel == 0 ? c.red : channel == 1 ? c.green : c.blue;
    }

    // A row of 1, 2, 4, 8, 16 or 32 bits a sample, packed from the highest bit on.
    std::vector<uint8_t> row(int y, int channels, int bits, bool zero_is_white = false) const
    {
        std::vector<uint8_t> bytes(static_cast<size_t>((width * channels * bits + 7) / 8));
        for (int i = 0; i < width * channels; ++i) {
            const int channel = i % channels;
            // The fourth channel is no part of the picture. Its 255 means opaque, but also no
            // black ink: a JPEG stores it as it is, and for a TIFF of inks the next step makes it
            // 0.
            int level = channel == 3 ? alpha : sample(i / channels, y, channel, channels);
            // Done at eight bits, before the depth is cut. With four bits a level of 100 becomes
            // 155 and is stored as 9, which is 15 - 6, so both polarities describe the same
            // picture.
            level = zero_is_white ? 255 - level : level;
            const auto at = static_cast<size_t>(i * bits / 8);
            // Repeating the byte stretches the level exactly, 100 to 100 * 257 = 25700 in 16 bits,
            // and reads the same in either byte order, so no writer has to swap. Smaller samples
            // keep their top bits: at two bits, 100 as the second sample is 1, moved left by 4.
            if (bits > 8)
                std::fill_n(&bytes[at], bits / 8, static_cast<uint8_t>(level));
            else
                bytes[at] =
                    static_cast<uint8_t>(bytes[at] | level >> (8 - bits) << (8 - bits - i * bits % 8));
        }
        return bytes;
    }
};

// ICC: samples called red are blue, and the other way round. `version`: of the standard.
inline std::string swapping_profile(double version = 2.1)
{
    const cmsCIExyY white = {0.3127, 0.3290, 1};
    // The library expects red, green, blue, and gets the primaries of sRGB in the order blue,
    // green, red. That alone swaps the colours; the white point and the curve stay those of sRGB,
    // so nothing else changes.
    const cmsCIExyYTRIPLE primaries = {{0.15, 0.06, 1}, {0.30, 0.60, 1}, {0.64, 0.33, 1}};
    const double curve[] = {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
    cmsToneCurve *of_srgb = cmsBuildParametricToneCurve(nullptr, 4, curve),
                 *curves[] = {of_srgb, of_srgb, of_srgb};
    const cmsHPROFILE profile = cmsCreateRGBProfile(&white, &primaries, curves);
    cmsSetProfileVersion(profile, version);
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::string bytes(size, '\0');
    cmsSaveProfileToMem(profile, bytes.data(), &size);
    cmsCloseProfile(profile);
    cmsFreeToneCurve(of_srgb);
    return bytes;
}

struct jpeg_kind {
    int channels = 3; // 4: printing inks, as Adobe's programs write them
    bool progressive = false;
    int density_unit = 1, density = 200;
    bool unmarked_rgb = false; // only the names of its components tell that they are red, green and blue
    std::string_view profile = {};
    bool inverted = false;
    int orientation = 0; // as cameras note it; 0: they do not
    bool blank = false;  // white paper, coded as small as it can be
};

inline void write_jpeg(const std::string &path, const test_page &page, const jpeg_kind &kind = {})
{
    jpeg_compress_struct info;
    jpeg_error_mgr errors;
    info.err = jpeg_std_error(&errors);
    jpeg_create_compress(&info);
    FILE *file = fopen(path.c_str(), "wb");
    jpeg_stdio_dest(&info, file);
    info.image_width = static_cast<JDIMENSION>(page.width);
    info.image_height = static_cast<JDIMENSION>(page.height);
    info.input_components = kind.channels;
    info.in_color_space = kind.channels == 1 ? JCS_GRAYSCALE : kind.channels == 4 ? JCS_CMYK : JCS_RGB;
    // Picks the colours in the file from those of the input (YCbCr for RGB) and resets the other
    // settings. So the colour space has to be set before it, and quality, progression, markers and
    // density after it.
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, 95, TRUE);
    if (kind.progressive)
        jpeg_simple_progression(&info);
    info.optimize_coding = kind.blank;
    if (kind.unmarked_rgb) {
        // For RGB this drops the JFIF header, names the components R, G and B and asks for an
        // Adobe marker, which would tell the colours too and is therefore switched off afterwards.
        // The density lives in the JFIF header, so such a file has none.
        jpeg_set_colorspace(&info, JCS_RGB);
        info.write_Adobe_marker = FALSE;
    }
    if (kind.channels == 4)
        info.write_JFIF_header = TRUE; // else there is no room for the resolution
    info.density_unit = static_cast<UINT8>(kind.density_unit);
    info.X_density = info.Y_density = static_cast<UINT16>(kind.density);
    // From here on the settings are fixed. Extra markers must be written between this call and the
    // first line.
    jpeg_start_compress(&info, TRUE);
    if (kind.orientation) {
        char note[] = "Exif\0\0MM\0*\0\0\0\b\0\1\1\x12\0\3\0\0\0\1\0\0\0\0\0\0\0";
        // Only this byte varies. The pixels are written as they are, so it is up to the reader to
        // turn them.
        note[25] = static_cast<char>(kind.orientation);
        jpeg_write_marker(&info, JPEG_APP0 + 1, reinterpret_cast<JOCTET *>(note), sizeof note - 1);
    }
    if (!kind.profile.empty())
        jpeg_write_icc_profile(&info, reinterpret_cast<const JOCTET *>(kind.profile.data()),
                               static_cast<unsigned>(kind.profile.size()));
    for (int y = 0; y < page.height; ++y) {
        auto row = page.row(y, kind.channels, 8, kind.inverted);
        if (kind.blank)
            std::fill(row.begin(), row.end(), uint8_t{255});
        JSAMPROW next = row.data();
        jpeg_write_scanlines(&info, &next, 1);
    }
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    fclose(file);
}

struct tiff_kind {
    int channels = 1, bits = 8;
    int photometric = PHOTOMETRIC_MINISBLACK;
    int compression = COMPRESSION_NONE;
    int predictor = PREDICTOR_NONE;
    int planes = PLANARCONFIG_CONTIG;
    bool tiled = false;
    int orientation = ORIENTATION_TOPLEFT;
    double dots = 200, dots_down = 0; // the same
    int unit = RESUNIT_INCH;
    const char *mode = "w";
    int strip = 16; // rows
    int fill_order = FILLORDER_MSB2LSB;
    size_t gap = 0; // bytes that belong to nothing, after each strip that is not compressed
    std::string_view profile = {};
    int subfile = 0; // FILETYPE_...
};

inline void write_tiff(const std::string &path, const test_page &page, const tiff_kind &kind = {})
{
    clv_tiff file = clv_TIFFOpen(path.c_str(), kind.mode);
    TIFF *tiff = file.get();
    if (kind.subfile)
        TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, kind.subfile);
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, page.width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, page.height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, kind.bits);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, kind.channels);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, kind.photometric);
    // Has to come before the predictor and the JPEG colour mode, since libtiff knows those tags
    // only while the codec that owns them is chosen.
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, kind.compression);
    if (kind.predictor != PREDICTOR_NONE)
        TIFFSetField(tiff, TIFFTAG_PREDICTOR, kind.predictor);
    TIFFSetField(tiff, TIFFTAG_FILLORDER, kind.fill_order);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, kind.planes);
    TIFFSetField(tiff, TIFFTAG_ORIENTATION, kind.orientation);
    TIFFSetField(tiff, TIFFTAG_XRESOLUTION, kind.dots);
    TIFFSetField(tiff, TIFFTAG_YRESOLUTION, kind.dots_down ? kind.dots_down : kind.dots);
    TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, kind.unit);
    if (!kind.profile.empty())
        TIFFSetField(tiff, TIFFTAG_ICCPROFILE, static_cast<uint32_t>(kind.profile.size()),
                     kind.profile.data());
    if (kind.photometric == PHOTOMETRIC_YCBCR)
        TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
    // RGB has three samples, so a fourth must be declared. For inks four samples are the rule and
    // need no such tag.
    if (kind.channels == 4 && kind.photometric == PHOTOMETRIC_RGB) {
        const uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
        TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &alpha);
    }
    if (kind.photometric == PHOTOMETRIC_PALETTE) { // index i has the colour i, i / 2, 0
        std::vector<uint16_t> red(size_t{1} << kind.bits), green(red), blue(red);
        for (size_t i = 0; i < red.size(); ++i) {
            red[i] = static_cast<uint16_t>(i * 65535 / (red.size() - 1));
            green[i] = red[i] / 2;
        }
        TIFFSetField(tiff, TIFFTAG_COLORMAP, red.data(), green.data(), blue.data());
    }
    // In both kinds zero means bare paper, so row() turns the levels round: red 253 becomes 2 of
    // the first ink.
    const bool white =
        kind.photometric == PHOTOMETRIC_MINISWHITE || kind.photometric == PHOTOMETRIC_SEPARATED;
    if (kind.tiled) {
        constexpr int SIDE = 32;
        TIFFSetField(tiff, TIFFTAG_TILEWIDTH, SIDE);
        TIFFSetField(tiff, TIFFTAG_TILELENGTH, SIDE);
        std::vector<uint8_t> tile(static_cast<size_t>(TIFFTileSize(tiff)));
        const size_t tile_row = tile.size() / SIDE;
        for (int top = 0; top < page.height; top += SIDE)
            for (int left = 0; left < page.width; left += SIDE) {
                for (int y = top; y < std::min(top + SIDE, page.height); ++y) {
                    auto row = page.row(y, kind.channels, kind.bits, white);
                    // Tiles start on whole bytes at every depth, since 32 samples of one bit
                    // already fill four. For the last RGB tile, left = 96, this is 3 * 96 = 288 of
                    // 300 bytes, and only the remaining 12 are copied. What else stands in the
                    // tile lies outside the page.
                    const size_t begin = static_cast<size_t>(left) / SIDE * tile_row;
                    std::copy_n(row.begin() + static_cast<long>(begin),
                                std::min(tile_row, row.size() - begin),
                                tile.begin() + (y - top) * static_cast<long>(tile_row));
                }
                TIFFWriteTile(tiff, tile.data(), static_cast<uint32_t>(left), static_cast<uint32_t>(top), 0,
                              0);
            }
        return;
    }
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, kind.strip);
    // Runs only with a gap. The raw call goes around the codec, so the bytes are stored as they
    // are and the gap counts as part of its strip. A page of 60 rows gives strips of 16, 16, 16
    // and 12.
    for (int top = 0; kind.gap && top < page.height; top += kind.strip) {
        std::vector<uint8_t> strip;
        for (int y = top; y < std::min(top + kind.strip, page.height); ++y) {
            const auto row = page.row(y, kind.channels, kind.bits, white);
            strip.insert(strip.end(), row.begin(), row.end());
        }
        strip.resize(strip.size() + kind.gap);
        TIFFWriteRawStrip(tiff, static_cast<uint32_t>(top / kind.strip), strip.data(),
                          static_cast<tmsize_t>(strip.size()));
    }
    if (kind.gap)
        return;
    const int planes = kind.planes == PLANARCONFIG_SEPARATE ? kind.channels : 1;
    for (int plane = 0; plane < planes; ++plane)
        for (int y = 0; y < page.height; ++y) {
            auto row = page.row(y, kind.channels, kind.bits, white);
            // Gathers the samples of one plane at the front of the same row. It has to go from
            // left to right: the source is never left of the target, so nothing is overwritten
            // before it is read.
            if (planes > 1) // of 8 bits
                for (int x = 0; x < page.width; ++x)
                    row[static_cast<size_t>(x)] = row[static_cast<size_t>(x * kind.channels + plane)];
            TIFFWriteScanline(tiff, row.data(), static_cast<uint32_t>(y), static_cast<uint16_t>(plane));
        }
}

struct png_kind {
    int color_type = PNG_COLOR_TYPE_RGB, bits = 8;
    bool interlaced = false;
    // The rows are turned round along with the palette, so the picture stays the same. Without a
    // palette it would come out inverted.
    bool white_first = false; // the palette begins with white, not with black
    std::string_view profile = {};
    bool black_is_clear = false; // of a palette
};

inline void write_png(const std::string &path, const test_page &page, const png_kind &kind = {})
{
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    FILE *file = fopen(path.c_str(), "wb");
    png_init_io(png, file);
    png_set_IHDR(png, info, static_cast<png_uint_32>(page.width), static_cast<png_uint_32>(page.height),
                 kind.bits, kind.color_type, kind.interlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, 0,
                 0);
    if (kind.color_type == PNG_COLOR_TYPE_PALETTE) {
        std::vector<png_color> colors(size_t{1} << kind.bits);
        for (size_t i = 0; i < colors.size(); ++i) {
            size_t level = i * 255 / (colors.size() - 1);
            auto byte = static_cast<png_byte>(kind.white_first ? 255 - level : level);
            colors[i] = {byte, byte, byte};
        }
        png_set_PLTE(png, info, colors.data(), static_cast<int>(colors.size()));
        // One entry speaks for index 0 alone, which is black unless white_first is set; the others
        // stay opaque.
        const png_byte clear = 0;
        if (kind.black_is_clear)
            png_set_tRNS(png, info, &clear, 1, nullptr);
    }
    if (!kind.profile.empty())
        png_set_iCCP(png, info, "own", 0, reinterpret_cast<png_const_bytep>(kind.profile.data()),
                     static_cast<png_uint_32>(kind.profile.size()));
    png_set_gAMA(png, info, 0.45455); // as most programs note it
    png_set_pHYs(png, info, 7874, 7874, PNG_RESOLUTION_METER);
    png_write_info(png, info);
    const int channels = png_get_channels(png, info);
    std::vector<std::vector<uint8_t>> rows;
    std::vector<png_bytep> pointers;
    for (int y = 0; y < page.height; ++y)
        rows.push_back(page.row(y, channels, kind.bits, kind.white_first));
    for (auto &row : rows)
        pointers.push_back(row.data());
    // Interlacing goes over the picture several times, so all rows have to be in memory at once.
    // libpng picks the pixels of each pass itself.
    png_write_image(png, pointers.data());
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
    fclose(file);
}

struct bmp_kind {
    int bits = 24;
    bool top_down = false;
    bool white_first = false; // the palette begins with white, not with black
};

inline void write_bmp(const std::string &path, const test_page &page, const bmp_kind &kind = {})
{
    auto bmp = clv_bmp_open_file(path.c_str(), CLV_BMP_WRITE);
    bmp->width = page.width;
    bmp->height = page.height;
    bmp->top_down = kind.top_down;
    bmp->bits = static_cast<uint16_t>(kind.bits);
    bmp->x_per_meter = bmp->y_per_meter = 7874;
    for (int i = 0; kind.bits <= 8 && i < 1 << kind.bits; ++i) {
        const int level = i * 255 / ((1 << kind.bits) - 1);
        const auto byte = static_cast<uint8_t>(kind.white_first ? 255 - level : level);
        bmp->palette.push_back({byte, byte, byte, 0});
    }
    bmp->data_offset = static_cast<uint32_t>(clv_bmp_header::SIZE + bmp->palette.size() * 4);
    bmp->image_size =
        static_cast<uint32_t>(clv_bmp_calc_line_size(static_cast<uint64_t>(page.width), kind.bits) *
                              static_cast<uint64_t>(page.height));
    bmp->file_size = bmp->data_offset + bmp->image_size;
    clv_bmp_write_header(*bmp);
    for (int y = 0; y < page.height; ++y) {
        auto row = page.row(y, kind.bits < 24 ? 1 : kind.bits / 8, std::min(kind.bits, 8), kind.white_first);
        // BMP stores blue first. The swap has to come before the padding: 30 pixels take 90 bytes
        // and 92 when padded, and the loop would take the padding for another pixel and reach past
        // the end of the row.
        for (size_t x = 0; kind.bits >= 24 && x < row.size(); x += static_cast<size_t>(kind.bits / 8))
            std::swap(row[x], row[x + 2]);
        row.resize(clv_bmp_calc_line_size(static_cast<uint64_t>(page.width), kind.bits));
        clv_bmp_write_line(*bmp, row.data(), y);
    }
    clv_bmp_close_file(std::move(bmp));
}

// "P1" to "P6" with samples up to `maximum`, and "PT".
inline void write_pnm(const std::string &path, const test_page &page, const std::string &magic,
                      int maximum = 255)
{
    std::ofstream out(path, std::ios::binary);
    out << magic << "\n# a comment\r\n " << page.width << ' ' << page.height << '\n';
    // Compared as text, P1 to P3 come before P4 and are written as numbers, while P5, P6 and PT
    // come after it and are bytes.
    const bool bits = magic == "P1" || magic == "P4", text = magic < "P4";
    const int channels = magic == "P3" || magic == "P6" ? 3 : 1;
    if (!bits && magic != "PT")
        out << maximum << '\n';
    for (int y = 0; y < page.height; ++y) {
        if (magic == "P4") {
            auto row = page.row(y, 1, 1, true);
            out.write(reinterpret_cast<char *>(row.data()), static_cast<long>(row.size()));
            continue;
        }
        for (int i = 0; i < page.width * channels; ++i) {
            // Cut, not rounded: a level of 100 becomes 5 for a maximum of 15, 401 for 1023 and
            // 25700 for 65535. Above 255 a sample takes two bytes, the high one first.
            const int level = page.sample(i / channels, y, i % channels, channels) * maximum / 255;
            if (bits)
                out << (level < 128);
            else if (text)
                out << level << ' ';
            else if (maximum > 255)
                out << static_cast<char>(level >> 8) << static_cast<char>(level);
            else
                out << static_cast<char>(level);
        }
        if (text)
            out << '\n';
    }
}

// A PDF page of 36 x 22 points, on which `content` draws the picture /I, by itself all over the page. Without
// a table of its objects, which a reader then looks for.
struct pdf_kind {
    std::string image = "/Width 100 /Height 60 /BitsPerComponent 8 /ColorSpace /DeviceGray";
    std::string data = {}; // empty: the test page in grey
    // Stretches the picture over the whole page. A point is 1/72 inch, so 100 pixels across 36
    // points come to 200 an inch.
    std::string content = "q 36 0 0 22 0 0 cm /I Do Q";
    std::string page = {}, objects = {}, catalog = {}; // further entries, and objects from 6 on
};

inline void write_pdf_of_picture(const std::string &path, pdf_kind kind = {})
{
    const test_page grey;
    for (int y = kind.data.empty() ? 0 : grey.height; y < grey.height; ++y)
        for (const uint8_t each : grey.row(y, 1, 8))
            kind.data += static_cast<char>(each);
    // The lengths are taken from the strings, so no caller has to count bytes. Objects 6 to 10 are
    // named here but exist only if `objects` defines them; PDF takes a reference to an undefined
    // object as null. The stream is a temporary, so the file is closed when this statement ends.
    std::ofstream(path, std::ios::binary)
        << "%PDF-1.4\n1 0 obj <</Type /Catalog /Pages 2 0 R " << kind.catalog
        << ">> endobj\n"
           "2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj\n"
           "3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 36 22] /Contents 5 0 R /Resources "
           "<</XObject <</I 4 0 R /F 6 0 R>> /ExtGState <</G 7 0 R /H 8 0 R>> "
           "/Properties <</L 9 0 R>> /ColorSpace <</DefaultRGB 10 0 R>> /Font <</T <</Type /Font /Subtype "
           "/Type1 "
           "/BaseFont /Helvetica>>>>>> "
        << kind.page << ">> endobj\n4 0 obj <</Type /XObject /Subtype /Image " << kind.image << " /Length "
        << kind.data.size() << ">>\nstream\n"
        << kind.data << "\nendstream endobj\n5 0 obj <</Length " << kind.content.size() << ">>\nstream\n"
        << kind.content << "\nendstream endobj\n"
        << kind.objects << "\ntrailer <</Root 1 0 R>>\n";
}
