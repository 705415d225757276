/*
 * Turns a picture, which yields its pixels one line at a time, into a complete image file held in
 * memory. write_picture chooses a writer by the format's name; the writer sets down size,
 * resolution and any palette, then pulls the lines from next_line, top to bottom. Nothing rewinds
 * a picture, so a writer has to take its lines once, in order, and exactly as many as the height
 * says. For compressed pages the PDF writer runs the JPEG or TIFF writer into a further memory
 * file and embeds what comes out.
 */
#include "picture.h"

#include "image/img_bmp.h"
#include "image/pdfassemble.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include <jpeglib.h>
#include <png.h>
#include <sys/mman.h>
#include <system_error>
#include <tiffio.h>
#include <unistd.h>

namespace
{

using line = std::vector<uint8_t>;
using file_ptr = std::shared_ptr<FILE>;

// The file has no name on disk, and its memory goes when the last shared_ptr calls fclose, which
// also closes the descriptor. Failure to get one throws, so callers need not test for null.
file_ptr memory_file()
{
    int fd = memfd_create("picture", MFD_CLOEXEC);
    FILE *file = fd < 0 ? nullptr : fdopen(fd, "w+b");
    if (!file)
        throw std::system_error(errno, std::generic_category(), "memfd_create");
    return {file, fclose};
}

void write_jpeg(FILE *file, const picture &source, int quality)
{
    jpeg_compress_struct jpeg;
    jpeg_error_mgr errors;
    // The error handler has to be in place before jpeg_create_compress, which may already report
    // through it. The library's standard handler ends the process on a fatal error, so no error
    // return is looked for below.
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    jpeg_stdio_dest(&jpeg, file);
    jpeg.image_width = static_cast<JDIMENSION>(source.width);
    jpeg.image_height = static_cast<JDIMENSION>(source.height);
    bool colour = source.kind == picture::COLOUR;
    jpeg.input_components = colour ? 3 : 1;
    jpeg.in_color_space = colour ? JCS_RGB : JCS_GRAYSCALE;
    // The defaults derive the file's colour space from in_color_space, so that is set before; they
    // also reset quality and density, so those are set after.
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, quality, TRUE);
    // Unit 1 means dots per inch.
    jpeg.density_unit = 1;
    jpeg.X_density = jpeg.Y_density = static_cast<UINT16>(source.dpi);
    jpeg_start_compress(&jpeg, TRUE);
    line pixels(source.line_size()), grey(static_cast<size_t>(source.width));
    for (int y = 0; y < source.height; ++y) {
        source.next_line(pixels.data());
        JSAMPROW row = pixels.data();
        // JPEG has no one-bit samples, so bilevel lines are widened to a byte for each pixel and
        // the row points at that buffer instead.
        if (source.kind == picture::BILEVEL) {
            clv_img_bit_to_gray(pixels.data(), grey.data(), 0, 255, grey.size());
            row = grey.data();
        }
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
}

void write_tiff(FILE *file, const picture &source, const picture_format &format)
{
    // TIFFClose closes the descriptor it was given, so it gets a duplicate and the caller's FILE
    // stays open. The directory is written when the unique_ptr closes the TIFF at the end of this
    // function, so the file is complete only after the return. "w8" asks for BigTIFF, with 64-bit
    // offsets.
    std::unique_ptr<TIFF, decltype(&TIFFClose)> tiff(
        TIFFFdOpen(dup(fileno(file)), "picture", format.file == "tf8" ? "w8" : "w"), TIFFClose);
    bool bilevel = source.kind == picture::BILEVEL, colour = source.kind == picture::COLOUR;
    // A compression counts only with pixels that suit it: g4 needs bilevel, jpeg needs grey or
    // colour, lzw takes all kinds. For example, g4 with a grey picture ends up as none.
    int compression = format.compression == "lzw"             ? COMPRESSION_LZW
                      : format.compression == "g4" && bilevel ? COMPRESSION_CCITTFAX4
                      : format.compression == "jpeg" && (colour || source.kind == picture::GREY)
                          ? COMPRESSION_JPEG
                          : COMPRESSION_NONE;
    // Bilevel lines have 1 for black, hence white as the minimum. Colour JPEG data is stored as
    // YCbCr, although the lines handed over are RGB.
    int photometric = bilevel                           ? PHOTOMETRIC_MINISWHITE
                      : source.kind == picture::INDEXED ? PHOTOMETRIC_PALETTE
                      : source.kind == picture::GREY    ? PHOTOMETRIC_MINISBLACK
                      : compression == COMPRESSION_JPEG ? PHOTOMETRIC_YCBCR
                                                        : PHOTOMETRIC_RGB;
    TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, source.width);
    TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, source.height);
    TIFFSetField(tiff.get(), TIFFTAG_BITSPERSAMPLE, bilevel ? 1 : 8);
    TIFFSetField(tiff.get(), TIFFTAG_SAMPLESPERPIXEL, colour ? 3 : 1);
    TIFFSetField(tiff.get(), TIFFTAG_COMPRESSION, compression);
    TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, photometric);
    TIFFSetField(tiff.get(), TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff.get(), TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    TIFFSetField(tiff.get(), TIFFTAG_XRESOLUTION, static_cast<double>(source.dpi));
    TIFFSetField(tiff.get(), TIFFTAG_YRESOLUTION, static_cast<double>(source.dpi));
    TIFFSetField(tiff.get(), TIFFTAG_SOFTWARE, "scanner-sim");
    // These two tags belong to the JPEG codec and exist only once the compression tag has selected
    // it. The colour mode makes the library convert between RGB and YCbCr itself.
    if (compression == COMPRESSION_JPEG) {
        TIFFSetField(tiff.get(), TIFFTAG_JPEGQUALITY, format.quality);
        TIFFSetField(tiff.get(), TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
    }
    // A fax strip holds the whole page: many readers show no more than the first.
    TIFFSetField(tiff.get(), TIFFTAG_ROWSPERSTRIP,
                 bilevel ? static_cast<uint32_t>(source.height) : TIFFDefaultStripSize(tiff.get(), 0));
    if (source.kind == picture::INDEXED) {
        std::vector<uint16_t> red(256), green(256), blue(256);
        for (size_t i = 0; i < 256; ++i) {
            rgb colour_of = palette_colour(static_cast<int>(i));
            // TIFF colour maps have 16 bits a channel. Multiplying by 257 repeats the byte in both
            // halves, so 255 becomes 65535 and 51 becomes 13107.
            red[i] = static_cast<uint16_t>(colour_of.red * 257);
            green[i] = static_cast<uint16_t>(colour_of.green * 257);
            blue[i] = static_cast<uint16_t>(colour_of.blue * 257);
        }
        TIFFSetField(tiff.get(), TIFFTAG_COLORMAP, red.data(), green.data(), blue.data());
    }
    line pixels(source.line_size());
    for (int y = 0; y < source.height; ++y) {
        source.next_line(pixels.data());
        TIFFWriteScanline(tiff.get(), pixels.data(), static_cast<uint32_t>(y), 0);
    }
}

// From the top line on, as scanners send it.
void write_bmp(FILE *file, const picture &source)
{
    constexpr int BITS[] = {1, 8, 8, 24}; // by picture::pixels
    // One entry for each value a pixel can have: 2 for bilevel, 256 for indexed and grey, and none
    // for colour, whose pixels hold their own values.
    std::vector<clv_bmp_color> colours(source.kind == picture::COLOUR ? 0 : 1u << BITS[source.kind]);
    for (size_t i = 0; i < colours.size(); ++i) {
        // Bilevel entry 0 is 255, white, and entry 1 is 0, black, as the lines have it. A grey
        // picture gets the plain ramp, so that value 100 shows as grey 100.
        uint8_t grey = static_cast<uint8_t>(source.kind == picture::BILEVEL ? 255 - i * 255 : i);
        rgb entry =
            source.kind == picture::INDEXED ? palette_colour(static_cast<int>(i)) : rgb{grey, grey, grey};
        colours[i] = {entry.blue, entry.green, entry.red};
    }
    line pixels(clv_bmp_calc_line_size(static_cast<uint64_t>(source.width), BITS[source.kind]));
    clv_bmp_header head;
    head.data_offset = static_cast<uint32_t>(clv_bmp_header::SIZE + colours.size() * sizeof(clv_bmp_color));
    head.width = source.width;
    head.height = source.height;
    head.top_down = true;
    head.bits = static_cast<uint16_t>(BITS[source.kind]);
    head.image_size = static_cast<uint32_t>(pixels.size()) * static_cast<uint32_t>(source.height);
    head.file_size = head.data_offset + head.image_size;
    // The header wants pixels per metre: 300 dpi becomes 11811.
    head.x_per_meter = head.y_per_meter = static_cast<int32_t>(std::lround(source.dpi / 0.0254));
    head.colors_used = static_cast<uint32_t>(colours.size());
    std::string start = clv_bmp_gen_header(head);
    fwrite(start.data(), 1, start.size(), file);
    if (!colours.empty())
        fwrite(colours.data(), sizeof(clv_bmp_color), colours.size(), file);
    for (int y = 0; y < source.height; ++y) {
        source.next_line(pixels.data());
        // BMP keeps blue first and the lines have red first. Exchanging the outer bytes of each
        // pixel works in either direction.
        if (source.kind == picture::COLOUR)
            clv_img_bgr_to_rgb(pixels.data(), static_cast<size_t>(source.width));
        fwrite(pixels.data(), 1, pixels.size(), file);
    }
}

void write_pnm(FILE *file, const picture &source)
{
    // A P4 file has no maximum value in its header, since its samples are single bits with 1 for
    // black. Its rows fill whole bytes, just like the lines, so these go out unchanged.
    bool bilevel = source.kind == picture::BILEVEL;
    fprintf(file, "P%c\n%d %d\n%s",
            bilevel                        ? '4'
            : source.kind == picture::GREY ? '5'
                                           : '6',
            source.width, source.height, bilevel ? "" : "255\n");
    line pixels(source.line_size());
    for (int y = 0; y < source.height; ++y) {
        source.next_line(pixels.data());
        fwrite(pixels.data(), 1, pixels.size(), file);
    }
}

void write_png(FILE *file, const picture &source)
{
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_init_io(png, file);
    // Level 1 favours speed over size.
    png_set_compression_level(png, 1);
    png_set_IHDR(png, info, static_cast<uint32_t>(source.width), static_cast<uint32_t>(source.height),
                 source.kind == picture::BILEVEL ? 1 : 8,
                 source.kind == picture::COLOUR    ? PNG_COLOR_TYPE_RGB
                 : source.kind == picture::INDEXED ? PNG_COLOR_TYPE_PALETTE
                                                   : PNG_COLOR_TYPE_GRAY,
                 PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    // The palette and resolution must be set before png_write_info, which writes the chunks that
    // come ahead of the pixels.
    if (source.kind == picture::INDEXED) {
        std::vector<png_color> palette;
        for (int i = 0; i < 256; ++i) {
            rgb entry = palette_colour(i);
            palette.push_back({entry.red, entry.green, entry.blue});
        }
        png_set_PLTE(png, info, palette.data(), 256);
    }
    uint32_t per_metre = static_cast<uint32_t>(std::lround(source.dpi / 0.0254));
    png_set_pHYs(png, info, per_metre, per_metre, PNG_RESOLUTION_METER);
    png_write_info(png, info);
    // One-bit grey in PNG has 0 for black, the reverse of the lines. The inversion is a
    // transformation of rows, set after the header and before the first row.
    if (source.kind == picture::BILEVEL)
        png_set_invert_mono(png);
    line pixels(source.line_size());
    for (int y = 0; y < source.height; ++y) {
        source.next_line(pixels.data());
        png_write_row(png, pixels.data());
    }
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
}

// The bytes of the one strip of a Group 4 page.
std::string fax_strip(const picture &source)
{
    // Lets write_tiff do the fax coding and then takes the coded bytes out raw. The source must be
    // bilevel, or write_tiff would fall back to no compression; its lines are used up here.
    file_ptr file = memory_file();
    write_tiff(file.get(), source, {"tiff", "g4"});
    // Duplicated descriptors share one file offset, which writing has moved on, and the reader
    // expects the TIFF header at the start.
    lseek(fileno(file.get()), 0, SEEK_SET);
    std::unique_ptr<TIFF, decltype(&TIFFClose)> tiff(TIFFFdOpen(dup(fileno(file.get())), "picture", "r"),
                                                     TIFFClose);
    std::string strip(static_cast<size_t>(TIFFRawStripSize64(tiff.get(), 0)), 0);
    TIFFReadRawStrip(tiff.get(), 0, strip.data(), static_cast<tmsize_t>(strip.size()));
    return strip;
}

// One page, with the image as it is compressed.
void write_pdf(FILE *file, const picture &source, const picture_format &format)
{
    constexpr pdf_colour COLOURS[] = {PDF_BILEVEL, PDF_PALETTE, PDF_GREY, PDF_RGB}; // by picture::pixels
    // PDF measures pages in points, 72 to the inch. An image 2480 pixels wide at 300 dpi gives
    // 595.2, so the page is 595 points wide.
    auto points = [&](int size) { return static_cast<unsigned>(std::lround(size * 72.0 / source.dpi)); };
    std::vector<pdf_palette_entry> palette;
    // The condition on the kind leaves the palette empty for all but indexed pictures.
    for (int i = 0; source.kind == picture::INDEXED && i < 256; ++i) {
        rgb entry = palette_colour(i);
        palette.push_back({entry.blue, entry.green, entry.red, 0});
    }
    pdf_page page{.width = points(source.width),
                  .height = points(source.height),
                  .image_width = static_cast<unsigned>(source.width),
                  .image_height = static_cast<unsigned>(source.height),
                  .colour = COLOURS[source.kind],
                  .white_is_zero = source.kind == picture::BILEVEL,
                  .palette = palette};
    std::shared_ptr<pdfassemble> pdf = pdfassemble_start(file);
    // The data is compressed before the page is begun, and the filter is set in page before
    // pdfassemble_new_page is given it. Only one of the three branches runs, since each consumes
    // the source's lines.
    if (format.compression == "g4" && source.kind == picture::BILEVEL) {
        page.filter = PDF_G4;
        std::string strip = fax_strip(source);
        pdfassemble_new_page(*pdf, page);
        pdfassemble_write_data(*pdf, strip.data(), strip.size());
    } else if (format.compression == "jpeg" &&
               (source.kind == picture::COLOUR || source.kind == picture::GREY)) {
        page.filter = PDF_DCT;
        file_ptr jpeg = memory_file();
        write_jpeg(jpeg.get(), source, format.quality);
        // The file was just written through the same stream; C requires a reposition before it is
        // read, and reading has to begin at the first byte.
        rewind(jpeg.get());
        pdfassemble_new_page(*pdf, page);
        pdfassemble_write_file(*pdf, jpeg.get());
    } else {
        // Any other compression, lzw among them, lands here: the lines go in as they are and the
        // filter keeps its default.
        pdfassemble_new_page(*pdf, page);
        line pixels(source.line_size());
        for (int y = 0; y < source.height; ++y) {
            source.next_line(pixels.data());
            pdfassemble_write_data(*pdf, pixels.data(), pixels.size());
        }
    }
    pdfassemble_page_end(*pdf);
    pdfassemble_finish(*pdf);
}

} // namespace

// An index is red * 42 + green * 6 + blue, with levels up to 5, 6 and 5. Index 100 is red 2, green
// 2, blue 4, which gives 102, 85, 204. White is 251; for 252 to 255 the red level would be 6, or
// 306, so it is held at 255.
rgb palette_colour(int index)
{
    return {static_cast<uint8_t>(std::min(index / 42 * 51, 255)),
            static_cast<uint8_t>(index / 6 % 7 * 255 / 6), static_cast<uint8_t>(index % 6 * 51)};
}

const char *content_type(const picture_format &format)
{
    constexpr std::pair<const char *, const char *> TYPES[] = {
        {"jpeg", "image/jpeg"}, {"tiff", "image/tiff"}, {"tf8", "image/tiff"},
        {"bmp", "image/bmp"},   {"png", "image/png"},   {"pdf", "application/pdf"}};
    for (auto [file, type] : TYPES)
        if (format.file == file)
            return type;
    // Matches the last branch of write_picture, where any name not listed is written as PNM.
    return "image/x-portable-anymap";
}

std::shared_ptr<FILE> write_picture(const picture &source, const picture_format &format)
{
    file_ptr file = memory_file();
    if (format.file == "jpeg")
        write_jpeg(file.get(), source, format.quality);
    else if (format.file == "tiff" || format.file == "tf8")
        write_tiff(file.get(), source, format);
    else if (format.file == "bmp")
        write_bmp(file.get(), source);
    else if (format.file == "pdf")
        write_pdf(file.get(), source, format);
    else if (format.file == "png")
        write_png(file.get(), source);
    else
        write_pnm(file.get(), source);
    // The file is not rewound here, and stdio may still hold some of its bytes in the buffer, so a
    // reader seeks through this FILE first.
    return file;
}
