/*
 * Decodes the first page of a TIFF file into img_rows. read_tags turns the tags into a header,
 * loadTiff checks that against the file's size before memory is taken for pixels, and reader_of
 * picks one of five readers. Plain strips go row by row, printing inks and Lab through converters
 * of their own, and what is left through libtiff's RGBA conversion. Each reader calls begin once,
 * then next and stored for each row, and leaves finish to the caller. tiff_has_known_pixels asks
 * the same reader_of, so that both judge a page alike.
 */
#include "foundation/log.h"
#include "image/clv_tiff.h"
#include "image/img_inks.h"
#include "image/img_lab.h"
#include "image/img_reader.h"
#include "image/tiff_rows.h"
#include "image/tiff_tags.h"

#include <algorithm>
#include <functional>
#include <limits>

namespace
{

// What the first page's tags say.
struct tiff_tags {
    uint16_t bits, samples, photometric, compression, planes, sample_format;
    bool tiled;

    bool gray() const
    {
        return photometric == PHOTOMETRIC_MINISWHITE || photometric == PHOTOMETRIC_MINISBLACK;
    }
    bool lab() const { return photometric == PHOTOMETRIC_CIELAB || photometric == PHOTOMETRIC_ICCLAB; }
};

// A missing tag takes the default given here, such as 1 bit, 1 sample and 0 as white. False when a
// side is missing, 0 or too long for an int.
bool read_tags(TIFF *tiff, tiff_tags &tags, clv_img_header &header)
{
    tags = {.bits = tiff_tag(tiff, TIFFTAG_BITSPERSAMPLE, uint16_t{1}),
            .samples = tiff_tag(tiff, TIFFTAG_SAMPLESPERPIXEL, uint16_t{1}),
            .photometric = tiff_tag(tiff, TIFFTAG_PHOTOMETRIC, uint16_t{PHOTOMETRIC_MINISWHITE}),
            .compression = tiff_tag(tiff, TIFFTAG_COMPRESSION, uint16_t{COMPRESSION_NONE}),
            .planes = tiff_tag(tiff, TIFFTAG_PLANARCONFIG, uint16_t{PLANARCONFIG_CONTIG}),
            .sample_format = tiff_tag(tiff, TIFFTAG_SAMPLEFORMAT, uint16_t{SAMPLEFORMAT_UINT}),
            .tiled = TIFFIsTiled(tiff) != 0};

    const auto width = tiff_tag(tiff, TIFFTAG_IMAGEWIDTH, uint32_t{0});
    const auto height = tiff_tag(tiff, TIFFTAG_IMAGELENGTH, uint32_t{0});
    constexpr uint32_t LONGEST = std::numeric_limits<int>::max();
    if (width < 1 || height < 1 || width > LONGEST || height > LONGEST)
        return false;
    header.width = static_cast<int>(width);
    header.height = static_cast<int>(height);
    header.bits = tags.bits * tags.samples;
    header.palette = tags.photometric == PHOTOMETRIC_PALETTE;
    header.inks = tiff_has_inks(tiff);
    header.orientation = tiff_tag(tiff, TIFFTAG_ORIENTATION, uint16_t{ORIENTATION_TOPLEFT});
    const auto unit = tiff_tag(tiff, TIFFTAG_RESOLUTIONUNIT, uint16_t{RESUNIT_INCH});
    // Without a unit the two numbers only tell the shape of a pixel, so the header's dpi stay as
    // they are. A missing resolution reads as 0, which img_dpi passes on as unknown.
    if (unit != RESUNIT_NONE) {
        const double per_inch = unit == RESUNIT_CENTIMETER ? 2.54 : 1;
        header.x_dpi = img_dpi(tiff_tag(tiff, TIFFTAG_XRESOLUTION, 0.0f), per_inch);
        header.y_dpi = img_dpi(tiff_tag(tiff, TIFFTAG_YRESOLUTION, 0.0f), per_inch);
    }
    return true;
}

bool read_header(img_file &file, clv_img_header &header)
{
    clv_tiff tiff = clv_TIFFOpen(file.path.c_str(), "r");
    tiff_tags tags;
    return tiff && read_tags(tiff.get(), tags, header);
}

// The most bytes of samples that a stored byte can become.
double expansion(const tiff_tags &tags, const clv_img_header &header)
{
    // PackBits makes up to 128 bytes from 2, hence 64. In the default case width and bits cancel
    // out in can_hold, which leaves height / 8 <= size: a fax page of 40000 rows, if it has enough
    // pixels to be checked, needs a file of at least 5000 bytes.
    switch (tags.compression) {
    case COMPRESSION_NONE: return 1;
    case COMPRESSION_PACKBITS: return 64;
    case COMPRESSION_LZW: return 4096;
    case COMPRESSION_ADOBE_DEFLATE:
    case COMPRESSION_DEFLATE: return 1032;
    case COMPRESSION_JPEG: return 8 * 64 * 3;
    default: return double(header.width) * header.bits; // fax: a white row takes one bit
    }
}

// ---- strips of the usual kinds: row by row ----

img_colors read_colors(TIFF *tiff, const tiff_tags &tags)
{
    img_colors colors(tags.bits);
    uint16_t *red, *green, *blue;
    // A palette page without a colour map falls back to grey, with 0 as black. The three arrays
    // belong to libtiff and have one entry for each value that a pixel can take; their 16 bits
    // become 8 below, as 65535 / 257 is 255.
    if (tags.gray() || !TIFFGetField(tiff, TIFFTAG_COLORMAP, &red, &green, &blue)) {
        colors.set_gray(tags.photometric != PHOTOMETRIC_MINISWHITE);
        return colors;
    }
    for (size_t i = 0; i < colors.colors.size(); ++i)
        colors.colors[i] = red[i] / 257u << 16 | green[i] / 257u << 8 | blue[i] / 257u;
    return colors;
}

// With an empty convert, libtiff writes straight to where the row belongs, so its bytes must
// already have the picture's layout; else they go through packed. The place is asked for anew each
// time, since it moves with stored.
clv_img_load_error read_rows(TIFF *tiff, const clv_img_header &header, img_rows &rows,
                             const std::function<void(const uint8_t *, uint8_t *)> &convert)
{
    std::vector<uint8_t> packed(static_cast<size_t>(TIFFScanlineSize64(tiff)));
    for (int y = 0; y < header.height; ++y) {
        uint8_t *out = rows.next();
        if (TIFFReadScanline(tiff, convert ? packed.data() : out, static_cast<uint32_t>(y)) != 1)
            return CLV_IMG_LOAD_ERR_CORRUPT_TIFF;
        if (convert)
            convert(packed.data(), out);
        if (!rows.stored())
            return CLV_IMG_LOAD_ERR_STOPPED;
    }
    return CLV_IMG_LOAD_OK;
}

clv_img_load_error read_packed(TIFF *tiff, const tiff_tags &tags, const clv_img_header &header,
                               img_rows &rows)
{
    const img_colors colors = read_colors(tiff, tags);
    const clv_img_pixel type = colors.pixel_type();
    if (!rows.begin(header, type))
        return CLV_IMG_LOAD_ERR_MEMORY;
    if (type == CLV_IMG_INDEXED)
        rows.image().palette = colors.colors;
    // 8-bit grey with 0 as black is already what the picture holds, and needs no table.
    if (tags.bits == 8 && tags.photometric == PHOTOMETRIC_MINISBLACK)
        return read_rows(tiff, header, rows, {});
    return read_rows(tiff, header, rows, [&](const uint8_t *packed, uint8_t *out) {
        colors.expand(packed, out, header.width, type);
    });
}

clv_img_load_error read_samples(TIFF *tiff, const tiff_tags &tags, const clv_img_header &header,
                                img_rows &rows)
{
    if (!rows.begin(header, tags.samples == 1 ? CLV_IMG_GRAY : CLV_IMG_RGB))
        return CLV_IMG_LOAD_ERR_MEMORY;
    // Only RGB comes here with 8 bits, since reader_of sends 8-bit grey to read_packed; so nothing
    // has to be inverted.
    if (tags.bits == 8)
        return read_rows(tiff, header, rows, {});
    const size_t count = static_cast<size_t>(header.width) * tags.samples;
    const int flip = tags.photometric == PHOTOMETRIC_MINISWHITE ? 0xff : 0;
    // libtiff gives 16-bit samples in the machine's byte order. 65535 / 257 makes 255, and the xor
    // with 0xff turns that into 0 on pages where 0 means white.
    return read_rows(tiff, header, rows, [=](const uint8_t *packed, uint8_t *out) {
        auto *samples = reinterpret_cast<const uint16_t *>(packed);
        for (size_t i = 0; i < count; ++i)
            out[i] = static_cast<uint8_t>(samples[i] / 257 ^ flip);
    });
}

// ---- printing inks and Lab, in strips, tiles or planes ----

using pixel_converter = std::function<void(const uint8_t *from, uint8_t *rgb, int count)>;

// Gathers a row from all planes before converting it, since a colour needs all its samples at
// once. A single plane gives whole pixels; with four planes of 8 bits, pixel is 4 and part 1, so
// plane 2 fills byte 2 of each pixel.
clv_img_load_error read_converted(TIFF *tiff, const tiff_tags &tags, const clv_img_header &header,
                                  img_rows &rows, const pixel_converter &convert)
{
    const tiff_layout layout = tiff_read_layout(tiff);
    std::vector<tiff_row_reader> planes;
    for (uint16_t plane = 0; plane < layout.plane_count(); ++plane)
        planes.emplace_back(tiff, layout, plane, true);
    if (!rows.begin(header, CLV_IMG_RGB))
        return CLV_IMG_LOAD_ERR_MEMORY;
    const size_t width = layout.width, pixel = size_t{tags.samples} * tags.bits / 8,
                 part = pixel / planes.size(); // of a pixel, that a plane has
    std::vector<uint8_t> row(width * pixel);
    for (int y = 0; y < header.height; ++y) {
        for (size_t plane = 0; plane < planes.size(); ++plane) {
            const uint8_t *from = planes[plane].next();
            if (!from)
                return CLV_IMG_LOAD_ERR_CORRUPT_TIFF;
            for (size_t x = 0; x < width; ++x)
                std::copy_n(from + x * part, part, &row[x * pixel + plane * part]);
        }
        convert(row.data(), rows.next(), header.width);
        if (!rows.stored())
            return CLV_IMG_LOAD_ERR_STOPPED;
    }
    return CLV_IMG_LOAD_OK;
}

clv_img_load_error read_inks(TIFF *tiff, const tiff_tags &tags, const clv_img_header &header, img_rows &rows)
{
    // The converter holds just a pointer to inks, which must therefore live until read_converted
    // returns.
    const img_inks inks(tiff_profile(tiff), {.bits = tags.bits, .samples = tags.samples});
    return read_converted(tiff, tags, header, rows, std::bind_front(&img_inks::convert, &inks));
}

clv_img_load_error read_lab(TIFF *tiff, const tiff_tags &tags, const clv_img_header &header, img_rows &rows)
{
    // Serves both kinds of Lab: the colour axes are signed in CIELAB and unsigned in ICCLAB. A
    // white point counts only if both its numbers are above 0; else pixels keeps its default.
    img_lab::pixels pixels = {
        .bits = tags.bits, .samples = tags.samples, .axes_signed = tags.photometric == PHOTOMETRIC_CIELAB};
    if (const float *white = nullptr;
        TIFFGetField(tiff, TIFFTAG_WHITEPOINT, &white) && white[0] > 0 && white[1] > 0)
        pixels.white = {white[0], white[1]};
    const img_lab lab(pixels);
    return read_converted(tiff, tags, header, rows, std::bind_front(&img_lab::convert, &lab));
}

// ---- all others: tiles, separate planes and so on, as libtiff turns them into colours ----

clv_img_load_error read_colored(TIFF *tiff, const tiff_tags &tags, const clv_img_header &header,
                                img_rows &rows)
{
    TIFFRGBAImage converter;
    char message[1024] = "";
    if (!TIFFRGBAImageOK(tiff, message) || !TIFFRGBAImageBegin(&converter, tiff, 1, message)) {
        LogPrint(LOG_TIME, "loadTiff: ERROR %s\n", message);
        return CLV_IMG_LOAD_ERR_FORMAT;
    }
    // Made only once TIFFRGBAImageBegin has succeeded; it frees the converter on each way out from
    // here.
    std::unique_ptr<TIFFRGBAImage, void (*)(TIFFRGBAImage *)> end(&converter, TIFFRGBAImageEnd);
    // With both the same, libtiff turns nothing. That is left to finish, which would otherwise
    // turn the page a second time.
    converter.orientation = converter.req_orientation = ORIENTATION_TOPLEFT; // as stored

    // A band is one row of tiles or one strip, so that each is decoded once and not again for
    // every row. The tag may be 0 or far larger than the page, hence the clamp.
    const uint32_t band = tiff_tag(tiff, tags.tiled ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP, uint32_t{1});
    const int band_height =
        static_cast<int>(std::clamp<uint32_t>(band, 1, static_cast<uint32_t>(header.height)));
    const bool gray = tags.gray() && tags.samples == 1;
    const int channels = gray ? 1 : 3;
    // Four bytes a pixel: red, green, blue and how much of it is there.
    auto raster = clv_img_new(int64_t{4} * header.width, band_height, CLV_IMG_GRAY);
    if (!raster || !rows.begin(header, gray ? CLV_IMG_GRAY : CLV_IMG_RGB))
        return CLV_IMG_LOAD_ERR_MEMORY;
    for (int y = 0; y < header.height; ++y) {
        if (y % band_height == 0) {
            converter.row_offset = y;
            const int height = std::min(band_height, header.height - y);
            if (!TIFFRGBAImageGet(&converter, reinterpret_cast<uint32_t *>(raster->row(0)),
                                  static_cast<uint32_t>(header.width), static_cast<uint32_t>(height)))
                return CLV_IMG_LOAD_ERR_CORRUPT_TIFF;
        }
        const uint8_t *from = raster->row(y % band_height);
        uint8_t *out = rows.next();
        for (int x = 0; x < header.width; ++x, from += 4) {
            // libtiff has already multiplied the colours by the alpha, so adding what the alpha
            // lacks puts the pixel on white: 128, 0, 0 with alpha 128 becomes 255, 127, 127. The
            // min below keeps the sum within a byte.
            const int paper = converter.alpha ? 255 - from[3] : 0; // white shows through
            for (int i = 0; i < channels; ++i)
                *out++ = static_cast<uint8_t>(std::min(from[i] + paper, 255));
        }
        if (!rows.stored())
            return CLV_IMG_LOAD_ERR_STOPPED;
    }
    return CLV_IMG_LOAD_OK;
}

using pixel_reader = clv_img_load_error (*)(TIFF *, const tiff_tags &, const clv_img_header &, img_rows &);

// Goes from the narrow cases to the general one, and the order matters: 8-bit grey passes the
// first two tests, and must take the first, whose reader can invert it. Inks and Lab may lie in
// tiles or planes, as read_converted copes with both.
pixel_reader reader_of(const tiff_tags &tags, const clv_img_header &header)
{
    const bool rows_of_numbers = !tags.tiled && tags.sample_format == SAMPLEFORMAT_UINT;
    const bool whole_bytes = tags.bits == 8 || tags.bits == 16;
    // YCbCr in JPEG counts as RGB because loadTiff has libtiff convert it while decoding.
    const bool rgb = tags.photometric == PHOTOMETRIC_RGB ||
                     (tags.photometric == PHOTOMETRIC_YCBCR && tags.compression == COMPRESSION_JPEG);
    if (rows_of_numbers && tags.samples == 1 && (tags.gray() || header.palette) &&
        (tags.bits == 1 || tags.bits == 2 || tags.bits == 4 || tags.bits == 8))
        return read_packed;
    if (rows_of_numbers && whole_bytes &&
        ((tags.samples == 1 && tags.gray()) ||
         (tags.samples == 3 && rgb && tags.planes == PLANARCONFIG_CONTIG)))
        return read_samples;
    if (header.inks && whole_bytes && tags.samples >= 4 && tags.sample_format == SAMPLEFORMAT_UINT)
        return read_inks;
    if (tags.lab() && whole_bytes && tags.samples >= 3)
        return read_lab;
    return read_colored;
}

clv_img_load_error loadTiff(img_file &file, img_rows &rows)
{
    clv_tiff tiff = clv_TIFFOpen(file.path.c_str(), "r");
    tiff_tags tags;
    clv_img_header header{.format = file.format};
    if (!tiff || !read_tags(tiff.get(), tags, header) || !file.can_hold(header, expansion(tags, header)))
        return CLV_IMG_LOAD_ERR_CORRUPT_TIFF;
    // libtiff rounds its buffer up to 1024 bytes when a file is not mapped, and then refuses such a tile.
    if (tags.tiled && tags.compression == COMPRESSION_NONE && TIFFTileSize64(tiff.get()) % 1024 != 0)
        tiff.reset(TIFFOpen(file.path.c_str(), "r"));
    if (!tiff)
        return CLV_IMG_LOAD_ERR_OPEN;
    // The setting belongs to the open handle, so it comes after the file may have been opened
    // again, and before any row is read.
    if (tags.compression == COMPRESSION_JPEG)
        TIFFSetField(tiff.get(), TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);

    // finish applies this profile to the decoded rows. One for inks or Lab would not fit them,
    // since their converters have made RGB by then.
    if (!header.inks && !tags.lab())
        rows.set_profile(tiff_profile(tiff.get()));
    return reader_of(tags, header)(tiff.get(), tags, header, rows);
}

std::string read_profile(img_file &file)
{
    const clv_tiff tiff = clv_TIFFOpen(file.path.c_str(), "r");
    return tiff ? tiff_profile(tiff.get()) : "";
}

} // namespace

const img_reader tiff_reader = {read_header, loadTiff, read_profile};

// Tells whether loadTiff would find a reader for this page, without decoding it. Only read_colored
// depends on what libtiff supports, so libtiff is asked in that case alone, and its message is
// dropped.
bool tiff_has_known_pixels(TIFF *page)
{
    tiff_tags tags;
    clv_img_header header;
    char message[1024] = "";
    return read_tags(page, tags, header) &&
           (reader_of(tags, header) != read_colored || TIFFRGBAImageOK(page, message));
}
