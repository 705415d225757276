/*
 * Turns a BMP file into one page of a TIFF that the caller has open. bmp2tiff judges depth,
 * compression and size first, so a file refused there leaves the TIFF untouched. Then it begins
 * the page and hands over to write_rows, which converts and writes row after row, or to
 * write_runs, which unpacks the whole picture in memory first. Both must deliver the samples the
 * page was begun with: palette indices, or red, green and blue of 8 bits each.
 */
#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "image/img2tiff.h"
#include "image/img_bmp.h"

namespace
{

enum bmp_compression { BMP_PLAIN = 0, BMP_RLE8 = 1, BMP_RLE4 = 2 };

// Run-length coded pixels, a byte each, in the order of the file. Those that it leaves out are 0. Empty: the
// data ends before the picture does.
std::vector<uint8_t> expand_runs(const std::string &coded, bool nibbles, size_t width, size_t height)
{
    std::vector<uint8_t> pixels(width * height);
    size_t from = 0, x = 0, y = 0;
    // Behind the end of the data this gives 0, so a code that is cut in two reads nothing out of
    // bounds.
    auto next = [&] { return from < coded.size() ? static_cast<uint8_t>(coded[from++]) : uint8_t{0}; };
    // Pixels beyond the right edge are dropped. Of a byte with two pixels the high half comes
    // first: 0x3A gives 3 for an even i, then 10 for an odd one.
    auto put = [&](uint8_t bytes, int i) {
        if (x < width)
            pixels[y * width + x++] = !nibbles ? bytes : i % 2 ? bytes & 15 : bytes >> 4;
    };
    while (from < coded.size() && y < height) {
        const uint8_t count = next(), value = next();
        if (count > 0) {
            for (int i = 0; i < count; ++i)
                put(value, i);
        } else if (value == 0) { // the row ends
            x = 0;
            ++y;
        } else if (value == 1) { // the picture ends
            return pixels;
        } else if (value == 2) {
            // A jump to the right and onward by rows may lead out of the picture: put() then drops
            // what follows in the row, and the loop ends once y reaches the height.
            x += next();
            y += next();
        } else { // so many pixels as they are, then up to an even place
            uint8_t bytes = 0;
            for (int i = 0; i < value; ++i) {
                if (!nibbles || i % 2 == 0)
                    bytes = next();
                put(bytes, i);
            }
            // Five pixels of 4 bits take 3 bytes, so one more is skipped; four take 2, and none
            // is.
            from += (nibbles ? (value + 1) / 2 : value) % 2;
        }
    }
    const bool whole = y >= height || (y + 1 == height && x >= width); // some writers forget to say so
    return whole ? pixels : std::vector<uint8_t>{};
}

// Turns a row of the file into samples, in place: blue, green and red into red, green and blue.
void convert_row(std::vector<uint8_t> &row, int bits, size_t width)
{
    if (bits == 24)
        return clv_img_bgr_to_rgb(row.data(), width);
    if (bits == 32)
        for (size_t x = 0; x < width; ++x) {
            // All three are read before any is written, since source and target overlap. Going
            // forward is right here: the target 3 * x never overtakes the source 4 * x.
            const uint8_t blue = row[4 * x], green = row[4 * x + 1], red = row[4 * x + 2];
            row[3 * x] = red;
            row[3 * x + 1] = green;
            row[3 * x + 2] = blue;
        }
    if (bits == 16) { // five bits each
        row.resize(std::max(row.size(), 3 * width));
        // The row grows from two bytes a pixel to three, so it is converted from its end: going
        // forward, the first pixel would overwrite the second before that is read.
        for (size_t x = width; x-- > 0;) {
            // The low byte comes first, and the highest bit is ignored. Each colour is stretched
            // to the full range: 31 becomes 255, 16 becomes 131.
            const int pixel = row[2 * x] | row[2 * x + 1] << 8;
            for (size_t i = 0; i < 3; ++i)
                row[3 * x + i] = static_cast<uint8_t>((pixel >> (10 - 5 * i) & 31) * 255 / 31);
        }
    }
}

bool write_runs(const img_file &file, const clv_bmp &bmp, TIFF *out)
{
    const auto width = static_cast<size_t>(bmp.width), height = static_cast<size_t>(bmp.height);
    const auto coded = clv_read_file(file.path.c_str(), bmp.data_offset);
    if (!coded)
        return false;
    std::vector<uint8_t> pixels = expand_runs(*coded, bmp.compression == BMP_RLE4, width, height);
    if (pixels.empty()) {
        LogPrint(0, "bmp2tiff: %s: the data ends too early\n", file.path.c_str());
        return false;
    }
    // The runs begin with the bottom row and a TIFF page with the top one, so row 0 of the page is
    // the last one unpacked.
    for (size_t y = 0; y < height; ++y)
        if (TIFFWriteScanline(out, &pixels[(height - 1 - y) * width], static_cast<uint32_t>(y)) != 1)
            return false;
    return true;
}

bool write_rows(clv_bmp &bmp, TIFF *out)
{
    const auto width = static_cast<size_t>(bmp.width);
    std::vector<uint8_t> row;
    for (int y = 0; y < bmp.height; ++y) {
        // Set anew for each row, because convert_row lengthens it for 16 bits a pixel.
        row.resize(clv_bmp_calc_line_size(width, bmp.bits));
        if (!clv_bmp_read_line(bmp, row.data(), y))
            return false;
        convert_row(row, bmp.bits, width);
        if (TIFFWriteScanline(out, row.data(), static_cast<uint32_t>(y)) != 1)
            return false;
    }
    return true;
}

} // namespace

tiffassemble_result bmp2tiff(img_file &file, TIFF *out)
{
    auto bmp = clv_bmp_open_file(file.path.c_str(), CLV_BMP_CHECK);
    if (!bmp) {
        LogPrint(0, "bmp2tiff: %s: File is not BMP\n", file.path.c_str());
        return TIFFASSEMBLE_NO_SOURCE;
    }
    const bool packed = bmp->bits == 1 || bmp->bits == 4 || bmp->bits == 8;
    const bool runs =
        (bmp->compression == BMP_RLE8 && bmp->bits == 8) || (bmp->compression == BMP_RLE4 && bmp->bits == 4);
    if (!(packed || bmp->bits == 16 || bmp->bits == 24 || bmp->bits == 32) || (bmp->compression && !runs)) {
        LogPrint(0, "bmp2tiff: %s: Cannot process BMP file with bit count %d, compression %u\n",
                 file.path.c_str(), bmp->bits, bmp->compression);
        return TIFFASSEMBLE_NO_SOURCE;
    }
    const clv_img_header header = {.width = bmp->width, .height = bmp->height, .bits = runs ? 8 : bmp->bits};
    if (!file.can_hold(header, runs ? 255 : 1)) {
        LogPrint(0, "bmp2tiff: %s: the file is too short for its size\n", file.path.c_str());
        return TIFFASSEMBLE_NO_SOURCE;
    }
    // Unpacked runs take a byte a pixel even where the file has 4 bits, so only plain rows of 1, 4
    // or 8 bits keep their depth.
    const int bits = packed && !runs ? bmp->bits : 8;
    tiff_begin_page(out, {.width = bmp->width,
                          .length = bmp->height,
                          .bits = bits,
                          .samples = packed ? 1 : 3,
                          .photometric = packed ? PHOTOMETRIC_PALETTE : PHOTOMETRIC_RGB,
                          .compression = COMPRESSION_PACKBITS});
    // BMP counts pixels a metre, and an inch has 0.0254 metres: 11811 make about 300 dpi.
    tiff_set_resolution(out, img_dpi(bmp->x_per_meter, 0.0254), img_dpi(bmp->y_per_meter, 0.0254));
    if (packed)
        tiff_set_colors(out, bits, bmp->palette);
    return (runs ? write_runs(file, *bmp, out) : write_rows(*bmp, out)) ? TIFFASSEMBLE_OK
                                                                        : TIFFASSEMBLE_NO_SOURCE;
}
