/*
 * Turns a PNG picture into one page of a TIFF file, row by row. The header is read and held
 * against the length of the file, then libpng is told how to unpack the pixels, and the tags are
 * taken from what it will deliver, not from what the file holds. For that reason
 * png_read_update_info has to run before begin_page and copy_rows ask for depth, channels or row
 * size.
 */
#include "foundation/log.h"
#include "image/img2tiff.h"
#include "image/img_png.h"

#include <bit>
#include <span>

namespace
{

bool is_gray(const png_color &color, int level)
{
    return color.red == level && color.green == level && color.blue == level;
}

// The tags of the page, as the decoder hands its pixels over.
void begin_page(const png_decoder &in, const clv_img_header &header, TIFF *out)
{
    const int kind = png_get_color_type(in.png, in.info), depth = png_get_bit_depth(in.png, in.info);
    // Both keep these values if the picture has no palette, which makes the span below empty.
    png_colorp colors = nullptr;
    int count = 0;
    png_get_PLTE(in.png, in.info, &colors, &count);
    const std::span<png_color> palette(colors, static_cast<size_t>(count));

    const bool indexed = kind == PNG_COLOR_TYPE_PALETTE, fax = indexed && depth == 1;
    // A palette of just black and white needs no colour map: with white at index 0 the bits go out
    // unchanged as MINISWHITE, with black there as MINISBLACK. The count is tested first, as a
    // shorter palette has no second entry.
    const bool white_first = fax && count == 2 && is_gray(palette[0], 255) && is_gray(palette[1], 0);
    const bool black_first = fax && count == 2 && is_gray(palette[0], 0) && is_gray(palette[1], 255);
    const bool needs_colors = indexed && !white_first && !black_first;
    // The colour bit is set for palette pictures too, hence the first test.
    const bool has_colors = !indexed && (kind & PNG_COLOR_MASK_COLOR);
    const int bits = fax ? 1 : std::max(depth, 8);
    tiff_begin_page(out, {.width = header.width,
                          .length = header.height,
                          .bits = bits,
                          .samples = png_get_channels(in.png, in.info),
                          .photometric = needs_colors  ? PHOTOMETRIC_PALETTE
                                         : has_colors  ? PHOTOMETRIC_RGB
                                         : white_first ? PHOTOMETRIC_MINISWHITE
                                                       : PHOTOMETRIC_MINISBLACK,
                          .one_strip = fax});
    if (kind & PNG_COLOR_MASK_ALPHA) {
        // PNG does not multiply its colours by the opacity.
        const uint16_t opacity = EXTRASAMPLE_UNASSALPHA;
        TIFFSetField(out, TIFFTAG_EXTRASAMPLES, 1, &opacity);
    }
    tiff_set_resolution(out, header.x_dpi, header.y_dpi);
    if (needs_colors)
        tiff_set_colors(out, bits, palette);
}

// An interlaced picture comes in several passes, each over all rows.
bool copy_rows(png_decoder &in, int height, int passes, TIFF *out)
{
    const size_t row_size = png_get_rowbytes(in.png, in.info);
    // Each pass adds pixels to what earlier ones left in a row, so all rows must stay until the
    // last pass, which writes them. With a single pass, one row is used over and over.
    const int kept = passes > 1 ? height : 1;
    std::vector<uint8_t> rows(row_size * static_cast<size_t>(kept));
    for (int pass = 1; pass <= passes; ++pass)
        for (int y = 0; y < height; ++y) {
            uint8_t *row = &rows[row_size * static_cast<size_t>(y % kept)];
            if (!in.escape.run([&] { png_read_row(in.png, row, nullptr); }) ||
                (pass == passes && TIFFWriteScanline(out, row, static_cast<uint32_t>(y)) != 1))
                return false;
        }
    return true;
}

} // namespace

tiffassemble_result png2tiff(img_file &file, TIFF *out)
{
    constexpr double EXPANSION = 1032; // the most that deflate can do

    png_decoder in;
    clv_img_header header;
    if (!in.read_header(file, header))
        return TIFFASSEMBLE_NO_SOURCE;
    // Comes before copy_rows, which may allocate the whole picture by the size in the header.
    if (!file.can_hold(header, EXPANSION)) {
        LogPrint(0, "png2tiff: %s: the file is too short for its size\n", file.path.c_str());
        return TIFFASSEMBLE_NO_SOURCE;
    }
    int passes = 1;
    const bool ready = in.escape.run([&] {
        if (png_get_valid(in.png, in.info, PNG_INFO_tRNS)) // colours that are see-through
            png_set_expand(in.png);
        else if (png_get_color_type(in.png, in.info) == PNG_COLOR_TYPE_GRAY)
            png_set_expand_gray_1_2_4_to_8(in.png);
        else if (png_get_bit_depth(in.png, in.info) > 1)
            png_set_packing(in.png); // an index takes a byte
        // PNG has the high byte first, while libtiff takes samples in the order of the machine.
        if constexpr (std::endian::native == std::endian::little)
            png_set_swap(in.png); // 16-bit samples
        passes = png_set_interlace_handling(in.png);
        png_read_update_info(in.png, in.info);
    });
    if (!ready)
        return TIFFASSEMBLE_NO_SOURCE;
    begin_page(in, header, out);
    tiff_set_profile(out, in.profile());
    return copy_rows(in, header.height, passes, out) ? TIFFASSEMBLE_OK : TIFFASSEMBLE_NO_SOURCE;
}
