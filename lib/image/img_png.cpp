/*
 * Reads PNG files with libpng, hands on their compressed data undecoded, and writes pictures as
 * PNG. For loading, png_decoder reads the header, set_output has libpng deliver one or three bytes
 * a pixel, and the rows then go straight to img_rows, or through a whole picture if interlaced.
 * libpng reports errors by calling a function that must not return; it jumps to the escape whose
 * run surrounds the call.
 */
#include "image/img_png.h"

#include "foundation/log.h"

#include <algorithm>
#include <zlib.h>

namespace
{

// The error pointer is the png_decoder that its constructor passed to png_create_read_struct.
[[noreturn]] void give_up(png_structp png, png_const_charp message)
{
    LogPrint(LOG_TIME, "loadPng: %s\n", message);
    longjmp(static_cast<png_decoder *>(png_get_error_ptr(png))->escape.place, 1);
}

void note(png_structp, png_const_charp message) { LogPrint(LOG_TIME, "loadPng: WARNING %s\n", message); }

} // namespace

png_decoder::png_decoder()
{
    escape.run([&] {
        png = png_create_read_struct(PNG_LIBPNG_VER_STRING, this, give_up, note);
        if (png)
            info = png_create_info_struct(png);
    });
}

bool png_decoder::read_header(img_file &file, clv_img_header &header)
{
    bool read = info && escape.run([&] {
        // Lifts libpng's own limit of a million pixels a side; loadPng instead weighs the size
        // against the file with can_hold. These settings only work ahead of png_read_info, which
        // already handles the chunks before the pixels.
        png_set_user_limits(png, PNG_UINT_31_MAX, PNG_UINT_31_MAX);
        // What shines through white paper is as bright as in other programs: the numbers are mixed, not the
        // light.
        png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER,
                                    reinterpret_cast<png_const_bytep>("gAMA\0cHRM\0sRGB"), 3);
        png_set_option(png, PNG_SKIP_sRGB_CHECK_PROFILE, PNG_OPTION_ON);
        png_init_io(png, file.stream.get());
        png_read_info(png, info);
    });
    if (!read)
        return false;
    header.width = static_cast<int>(png_get_image_width(png, info));
    header.height = static_cast<int>(png_get_image_height(png, info));
    header.bits = png_get_bit_depth(png, info) * png_get_channels(png, info);
    header.palette = png_get_color_type(png, info) == PNG_COLOR_TYPE_PALETTE;
    // From pixels per metre: 11811 * 0.0254 is about 300 per inch. libpng gives 0 if the file does
    // not tell or names no unit.
    header.x_dpi = img_dpi(png_get_x_pixels_per_meter(png, info), 0.0254);
    header.y_dpi = img_dpi(png_get_y_pixels_per_meter(png, info), 0.0254);
    return true;
}

std::string png_decoder::profile() const
{
    png_charp name = nullptr;
    int compression = 0;
    png_bytep bytes = nullptr;
    png_uint_32 size = 0;
    // The bytes belong to info and go with the decoder, hence the copy.
    return png_get_iCCP(png, info, &name, &compression, &bytes, &size) == PNG_INFO_iCCP
               ? std::string(reinterpret_cast<const char *>(bytes), size)
               : "";
}

namespace
{

bool read_header(img_file &file, clv_img_header &header) { return png_decoder().read_header(file, header); }

std::string read_profile(img_file &file)
{
    png_decoder decoder;
    clv_img_header header;
    return decoder.read_header(file, header) ? decoder.profile() : "";
}

bool has_gray_palette(png_structp png, png_infop info)
{
    png_colorp colors = nullptr;
    int count = 0;
    return png_get_PLTE(png, info, &colors, &count) == PNG_INFO_PLTE &&
           std::all_of(colors, colors + count,
                       [](const png_color &c) { return c.red == c.green && c.green == c.blue; });
}

// Asks libpng for whole bytes of grey or of red, green and blue, on white paper where the picture is
// transparent. Calls nothing but libpng.
void set_output(png_structp png, png_infop info, bool gray_palette)
{
    const png_uint_16 most =
        png_get_bit_depth(png, info) == 16 ? 0xffff : 0xff; // the background is laid first
    png_color_16 white{.index = 0, .red = most, .green = most, .blue = most, .gray = most};
    png_set_scale_16(png);
    png_set_expand(png);
    // png_set_expand turns a palette into red, green and blue; this brings one of pure greys back
    // to a single channel. The weights do not matter, as the three are equal.
    if (gray_palette)
        png_set_rgb_to_gray_fixed(png, PNG_ERROR_ACTION_NONE, PNG_RGB_TO_GRAY_DEFAULT,
                                  PNG_RGB_TO_GRAY_DEFAULT);
    // The first 0 says that white is given in expanded terms, so 0xff is right for depths below 8
    // as well.
    png_set_background_fixed(png, &white, PNG_BACKGROUND_GAMMA_SCREEN, 0, 0);
    // Has to follow the requests above. From here on png_get_channels tells the channels of the
    // output, on which loadPng relies.
    png_read_update_info(png, info);
}

// An interlaced picture comes in seven passes, each over all rows.
clv_img_load_error read_interlaced(png_decoder &decoder, const clv_img_header &header, img_rows &rows)
{
    // A pass brings only some of the pixels, while rows takes finished ones from top to bottom. So
    // all passes go into one full picture, which is copied afterwards.
    auto whole = clv_img_new(header.width, header.height, rows.image().pixel_type);
    if (!whole)
        return CLV_IMG_LOAD_ERR_MEMORY;
    for (int pass = 0; pass < PNG_INTERLACE_ADAM7_PASSES; ++pass)
        for (int y = 0; y < header.height; ++y) {
            // Given as the first row argument, the buffer keeps the pixels of earlier passes; only
            // those of this pass are overwritten.
            if (!decoder.escape.run([&] { png_read_row(decoder.png, whole->row(y), nullptr); }))
                return CLV_IMG_LOAD_ERR_LOAD;
            if (rows.stopped())
                return CLV_IMG_LOAD_ERR_STOPPED;
        }
    for (int y = 0; y < header.height; ++y) {
        std::copy_n(whole->row(y), header.width * whole->bytes_per_pixel(), rows.next());
        if (!rows.stored())
            return CLV_IMG_LOAD_ERR_STOPPED;
    }
    return CLV_IMG_LOAD_OK;
}

clv_img_load_error loadPng(img_file &file, img_rows &rows)
{
    // A match yields up to 258 bytes for two bits, one for the length and one for the distance: 4
    // * 258 = 1032 for a byte.
    constexpr double EXPANSION = 1032; // the most that deflate can do

    png_decoder decoder;
    clv_img_header header{.format = file.format};
    if (!decoder.read_header(file, header) || !file.can_hold(header, EXPANSION))
        return CLV_IMG_LOAD_ERR_LOAD;
    const bool gray_palette = header.palette && has_gray_palette(decoder.png, decoder.info);
    int passes = 0;
    bool ready = decoder.escape.run([&] {
        passes = png_set_interlace_handling(decoder.png);
        set_output(decoder.png, decoder.info, gray_palette);
    });
    // A failed setup counts as 0 channels and so ends as a format error.
    const int channels = ready ? png_get_channels(decoder.png, decoder.info) : 0;
    if (channels != 1 && channels != 3)
        return CLV_IMG_LOAD_ERR_FORMAT;
    if (!rows.begin(header, channels == 1 ? CLV_IMG_GRAY : CLV_IMG_RGB))
        return CLV_IMG_LOAD_ERR_MEMORY;
    rows.set_profile(decoder.profile());
    if (passes > 1)
        return read_interlaced(decoder, header, rows);
    for (int y = 0; y < header.height; ++y) {
        uint8_t *row = rows.next();
        if (!decoder.escape.run([&] { png_read_row(decoder.png, row, nullptr); }))
            return CLV_IMG_LOAD_ERR_LOAD;
        if (!rows.stored())
            return CLV_IMG_LOAD_ERR_STOPPED;
    }
    return CLV_IMG_LOAD_OK;
}

} // namespace

void png_read_data(FILE *file, const std::function<void(std::string_view)> &take)
{
    constexpr size_t BLOCK = 1 << 18, CHECK = 4;
    constexpr off_t SIGNATURE = 8;
    const auto buffer = std::make_unique<char[]>(BLOCK);
    uint8_t head[8];
    fseeko(file, SIGNATURE, SEEK_SET);
    while (fread(head, 1, sizeof head, file) == sizeof head) {
        // A chunk is a length with the high byte first, a kind of four letters, the data and a
        // checksum. The length covers the data alone: 00 00 20 00 means 8192 bytes.
        size_t left = size_t{head[0]} << 24 | size_t{head[1]} << 16 | size_t{head[2]} << 8 | head[3];
        const std::string_view kind(reinterpret_cast<char *>(head + 4), 4);
        while (kind == "IDAT" && left > 0) {
            const size_t size = fread(buffer.get(), 1, std::min(left, BLOCK), file);
            // A file that ends within the pixels just ends the reading; the caller is not told.
            if (size == 0)
                return;
            take({buffer.get(), size});
            left -= size;
        }
        // After pixels left is 0 and only the checksum is passed over; other chunks are skipped
        // with their data. Seeking beyond the end succeeds, but the next head then comes up short
        // and ends the loop.
        if (kind == "IEND" || fseeko(file, static_cast<off_t>(left + CHECK), SEEK_CUR) != 0)
            return;
    }
}

bool png_write(FILE *file, const clv_img &image)
{
    library_escape escape;
    // The error pointer here is a bare library_escape, not a png_decoder, so give_up cannot serve.
    png_structp png = png_create_write_struct(
        PNG_LIBPNG_VER_STRING, &escape,
        [](png_structp of, png_const_charp) {
            longjmp(static_cast<library_escape *>(png_get_error_ptr(of))->place, 1);
        },
        note);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    const bool written = info && escape.run([&] {
        png_init_io(png, file);
        png_set_IHDR(png, info, static_cast<png_uint_32>(image.width), static_cast<png_uint_32>(image.height),
                     8, image.pixel_type == CLV_IMG_GRAY ? PNG_COLOR_TYPE_GRAY : PNG_COLOR_TYPE_RGB,
                     PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
        // Speed goes before size: the Up filter turns a row equal to the one above into zeros, and
        // Z_RLE only looks for such runs.
        png_set_compression_level(png, 1);
        png_set_compression_strategy(png, Z_RLE);
        png_set_filter(png, PNG_FILTER_TYPE_BASE, PNG_FILTER_UP);
        png_write_info(png, info);
        for (int y = 0; y < image.height; ++y)
            png_write_row(png, image.row(y));
        png_write_end(png, nullptr);
    });
    // Reached after an error as well, since the jump ends in escape.run; null pointers are
    // accepted.
    png_destroy_write_struct(&png, &info);
    // Part of the data may still be in the stream's buffer, so a full disk may show only now. The
    // file stays open for the caller.
    return written && fflush(file) == 0;
}

const img_reader png_reader = {read_header, loadPng, read_profile};
