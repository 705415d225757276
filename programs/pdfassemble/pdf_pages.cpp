/*
 * Turns one image file into one page of the document. add_page looks the format up in WRITERS,
 * gathers header, colour profile and work folder in an open_page, and lets the writer found there
 * do the rest. A writer hands over the coded data or raw samples where a document can have them;
 * else write_picture decodes the image, or write_tiff codes it anew. Page data is written in the
 * order pdfassemble_new_page, data, pdfassemble_page_end. Errors leave as exceptions, and the
 * checks stand before the page begins wherever the data can be judged that early.
 */
#include "pdf_pages.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "image/icc_profile.h"
#include "image/img_bmp.h"
#include "image/img_jpeg.h"
#include "image/img_png.h"
#include "image/img_pnm.h"
#include "image/pdf_image.h"
#include "image/tiff_page.h"
#include "image/tiff_rows.h"
#include "image/tiff_source.h"
#include "job/page_picture.h"
#include "tiff_jpeg.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <stdexcept>

namespace
{

// Does not return, so the checks that call it go straight on to the good case. Nothing here
// catches the exception: a page already begun stays without its end.
[[noreturn]] void fail(const std::string &reason) { throw std::runtime_error(reason); }

// What a writer works with. pdf, source and work are references and must outlive it; unread is the
// one result that goes back to the caller.
struct open_page {
    pdfassemble &pdf;
    const page_file &source;
    clv_img_header header;
    std::string icc_profile; // of the image's own colours
    work_folder &work;
    clv_tiff unread = {}; // whose data went in as it is coded
};

// A page as large as its upright image.
pdf_page page_of(const clv_img_header &header)
{
    // Without a resolution 300 dpi is taken, and a missing vertical one follows the horizontal
    // one.
    const int x_dpi = header.x_dpi ? header.x_dpi : 300, y_dpi = header.y_dpi ? header.y_dpi : x_dpi;
    // There are 72 points to the inch, and fractions are cut off: 2480 pixels at 300 dpi give 595
    // points. The product needs 64 bits, since an int overflows from about 30 million pixels.
    auto points = [](int pixels, int dpi) { return static_cast<unsigned>(int64_t{pixels} * 72 / dpi); };
    return {.width = points(header.width, x_dpi),
            .height = points(header.height, y_dpi),
            .image_width = static_cast<unsigned>(header.width),
            .image_height = static_cast<unsigned>(header.height)};
}

// One whose image comes as it lies in the file.
pdf_page page_as_stored(const open_page &in)
{
    const clv_img_header &header = in.header;
    pdf_page page = page_of(header);
    page.icc_profile = in.icc_profile;
    // The header has the upright size, but the data is stored unturned. For an image on its side,
    // 2480 x 3508 upright, the page keeps its upright size in points while image_width becomes
    // 3508 and image_height 2480.
    page.orientation = header.orientation;
    if (clv_img_lies_on_side(header.orientation))
        std::swap(page.image_width, page.image_height);
    return page;
}

// The stream must come as the header reader left it, for the header is not part of the pixels.
void write_file(const open_page &in, const pdf_page &page, FILE *rest)
{
    pdfassemble_new_page(in.pdf, page);
    pdfassemble_write_file(in.pdf, rest);
    pdfassemble_page_end(in.pdf);
}

void write_data(const open_page &in, const pdf_page &page, const std::string &data)
{
    // Checked before the page begins, so that damaged data leaves no half page behind. Data under
    // other filters goes in unchecked.
    if (page.filter == PDF_DCT && !jpeg_data_is_whole(data))
        fail("ERROR: damaged JPEG data");
    pdfassemble_new_page(in.pdf, page);
    pdfassemble_write_data(in.pdf, data.data(), data.size());
    pdfassemble_page_end(in.pdf);
}

// Takes the page by value, since it sets the filter itself. The page has to be begun first: the
// callback writes each piece as soon as png_read_data delivers it.
void write_png_data(const open_page &in, pdf_page page, FILE *png)
{
    page.filter = PDF_PNG;
    pdfassemble_new_page(in.pdf, page);
    png_read_data(png,
                  [&](std::string_view data) { pdfassemble_write_data(in.pdf, data.data(), data.size()); });
    pdfassemble_page_end(in.pdf);
}

// Kinds of pixels that a document cannot have, or that are too rare for code of their own, become grey or
// red, green and blue of 8 bits, on white paper.
void write_picture(const open_page &in)
{
    const clv_img_load_result loaded = clv_load_image(in.source.image.c_str());
    if (!loaded.image)
        fail(clv_strdup_printf("ERROR %d: load", loaded.error));
    // page_of, not page_as_stored: the converted pixels go in with neither the file's colour
    // profile nor its orientation.
    pdf_page page = page_of(in.header);
    page.colour = loaded.image->pixel_type == CLV_IMG_GRAY ? PDF_GREY : PDF_RGB;
    // tmpfile() has no name to clean up; the file vanishes when it is closed, also when an
    // exception is thrown.
    const std::unique_ptr<FILE, int (*)(FILE *)> png(tmpfile(), fclose);
    if (!png || !png_write(png.get(), *loaded.image))
        fail(std::string("ERROR: work file: ") + strerror(errno));
    write_png_data(in, page, png.get());
}

// ---- JPEG ----

void do_jpeg_image(open_page &in)
{
    // One or three components of 8 bits go in as they are coded. Anything else, such as 32 bits
    // for four components, is decoded.
    if (in.header.bits != 8 && in.header.bits != 24)
        return write_picture(in);
    pdf_page page = page_as_stored(in);
    page.colour = in.header.bits == 8 ? PDF_GREY : PDF_RGB;
    page.filter = PDF_DCT;
    img_file file;
    if (!img_file_open(in.source.image.c_str(), file))
        fail("do_jpeg_image: ERROR: open");
    const auto write = [&](std::string_view data) {
        pdfassemble_write_data(in.pdf, data.data(), data.size());
    };
    pdfassemble_new_page(in.pdf, page);
    // The mark has to follow the start of the data. Both are written here, and reading goes on
    // behind the file's own start, which would otherwise come twice.
    if (in.header.unmarked_rgb) {
        write(JPEG_START + JPEG_RGB_MARK);
        fseeko(file.stream.get(), static_cast<off_t>(JPEG_START.size()), SEEK_SET);
    }
    // The data is written while it is read, so damage shows only after the page has begun.
    if (!jpeg_read_picture(file.stream.get(), write))
        fail("do_jpeg_image: ERROR: the image is damaged, or ends too early");
    pdfassemble_page_end(in.pdf);
}

// ---- PNM ----

void do_pnm_image(open_page &in)
{
    // PNM itself cannot tell a resolution. Without one from the info file the image is refused
    // here, before page_of would assume 300 dpi.
    if (in.header.x_dpi == 0)
        fail("do_pnm_image: ERROR: read info file");
    img_file file;
    clv_pnm_header pnm;
    if (!img_file_open(in.source.image.c_str(), file) ||
        clv_pnm_get_header(file.stream.get(), pnm) != CLV_PNM_OK)
        fail("do_pnm_image: ERROR: read pnm header");

    const bool bits = pnm.format == IMG_TYPE_PNM_P4;
    // Samples can go in raw only as bytes from 0 to 255. P2 and P3 hold numbers as text, and with
    // a maximum of 15 white would be stored as 15 and look nearly black. P4 has no maximum to
    // check.
    if (!bits && (pnm.maximum != 255 || pnm.format == IMG_TYPE_PNM_P2 || pnm.format == IMG_TYPE_PNM_P3))
        return write_picture(in);
    pdf_page page = page_of(in.header);
    page.colour = bits ? PDF_BILEVEL : pnm.format == IMG_TYPE_PNM_P6 ? PDF_RGB : PDF_GREY;
    // In P4 a set bit is black.
    page.white_is_zero = bits;
    write_file(in, page, file.stream.get());
}

// ---- BMP ----

void write_tiff(open_page &in, clv_tiff tiff);

void do_bmp_image(open_page &in)
{
    img_file file;
    auto bmp = clv_bmp_open_file(in.source.image.c_str(), CLV_BMP_CHECK);
    if (!bmp || !img_file_open(in.source.image.c_str(), file))
        fail("do_bmp_image: ERROR load");
    const bool packed = bmp->bits == 1 || bmp->bits == 4 || bmp->bits == 8;
    // Compressed rows and other depths, such as 16 or 32 bits, take the way of a TIFF.
    if (bmp->compression != 0 || !(packed || bmp->bits == 24))
        return write_tiff(in, openSrcImage(in.source.image.c_str()).tiff);
    // The rows are not compressed, so the file must be at least as large as they are: factor 1.
    if (!file.can_hold(in.header, 1))
        fail("do_bmp_image: ERROR: the file is too short");

    // Always the full size for the depth, 16 entries for 4 bits. Entries that the file lacks stay
    // black, so that every pixel value has a colour; surplus ones are ignored.
    std::vector<pdf_palette_entry> palette(packed ? size_t{1} << bmp->bits : 0);
    for (size_t i = 0; i < std::min(palette.size(), bmp->palette.size()); ++i)
        palette[i] = {bmp->palette[i].blue, bmp->palette[i].green, bmp->palette[i].red, 0};
    pdf_page page = page_of(in.header);
    page.colour = packed ? PDF_PALETTE : PDF_RGB;
    page.bits = packed ? bmp->bits : 8;
    page.palette = palette;
    pdfassemble_new_page(in.pdf, page);
    const auto width = static_cast<size_t>(bmp->width);
    std::vector<uint8_t> row(clv_bmp_calc_line_size(width, bmp->bits));
    for (int y = 0; y < bmp->height; ++y) {
        if (!clv_bmp_read_line(*bmp, row.data(), y))
            fail("do_bmp_image: ERROR read line");
        // BMP stores blue first, the document wants red first.
        if (!packed)
            clv_img_bgr_to_rgb(row.data(), width);
        // BMP fills its rows up to 4 bytes, the document only to whole bytes: 10 pixels of 1 bit
        // make (10 + 7) / 8 = 2 bytes, and the rest of the row is left out.
        pdfassemble_write_data(in.pdf, row.data(), (width * bmp->bits + 7) / 8);
    }
    pdfassemble_page_end(in.pdf);
}

// ---- PNG ----

void do_png_image(open_page &in)
{
    constexpr double EXPANSION = 1032; // the most that deflate can do

    img_file file;
    png_decoder decoder;
    clv_img_header header;
    if (!img_file_open(in.source.image.c_str(), file) || !decoder.read_header(file, header) ||
        !file.can_hold(header, EXPANSION))
        fail("do_png_image: ERROR load");
    const png_structp png = decoder.png;
    const png_infop info = decoder.info;
    const int kind = png_get_color_type(png, info), depth = png_get_bit_depth(png, info);
    // Transparency cannot stay among the pixels of a PDF image, and interlaced rows are not in the
    // order from top to bottom that it needs. Such images are decoded.
    if ((kind & PNG_COLOR_MASK_ALPHA) || png_get_valid(png, info, PNG_INFO_tRNS) ||
        png_get_interlace_type(png, info) != PNG_INTERLACE_NONE)
        return write_picture(in);

    std::vector<pdf_palette_entry> palette;
    png_colorp colors = nullptr;
    int count = 0;
    if (kind == PNG_COLOR_TYPE_PALETTE && png_get_PLTE(png, info, &colors, &count))
        for (int i = 0; i < count; ++i)
            palette.push_back({colors[i].blue, colors[i].green, colors[i].red, 0});
    pdf_page page = page_as_stored(in);
    page.palette = palette;
    page.colour = kind == PNG_COLOR_TYPE_PALETTE ? PDF_PALETTE
                  : kind == PNG_COLOR_TYPE_RGB   ? PDF_RGB
                  : depth == 1                   ? PDF_BILEVEL
                                                 : PDF_GREY;
    page.bits = depth;
    // The data goes in as it is, once all of it has proved to be there.
    std::vector<uint8_t> row(png_get_rowbytes(png, info));
    // The rows are decoded into one buffer and dropped. This is only the test: an error must show
    // here, before write_png_data begins the page.
    for (int y = 0; y < header.height; ++y)
        if (!decoder.escape.run([&] { png_read_row(png, row.data(), nullptr); }))
            fail("do_png_image: ERROR read row");
    write_png_data(in, page, file.stream.get());
}

// ---- TIFF ----

// The filter under which a document can have the page's data as it is coded. Nothing: it must be coded anew,
// since viewers take an image as one strip, without a predictor, and archives none in LZW.
std::optional<pdf_filter> filter_of(TIFF *tiff, const tiff_layout &layout)
{
    constexpr struct {
        int compression;
        pdf_filter filter;
    } FILTERS[] = {{COMPRESSION_CCITTFAX4, PDF_G4}, {COMPRESSION_DEFLATE, PDF_FLATE}};
    // These hold for every compression, so they come first: the samples must lie in whole rows,
    // pixel by pixel, and those of 16 bits with the high byte first.
    if (layout.tiled || layout.separate() || (layout.bits == 16 && !TIFFIsBigEndian(tiff)))
        return {};
    // Uncompressed strips simply follow each other, so their number does not matter.
    if (layout.compression == COMPRESSION_NONE)
        return PDF_RAW;
    // Each compressed strip is coded on its own, and joined strips would not decode as one. Group
    // 4 in one strip gives PDF_G4, the same page in ten strips gives nothing.
    if (TIFFNumberOfStrips(tiff) == 1 && layout.predictor == PREDICTOR_NONE)
        for (const auto &row : FILTERS)
            if (row.compression == layout.compression)
                return row.filter;
    return {};
}

// Writes a copy that filter_of accepts: no tiles, no separate planes, no predictor, and one strip
// if it is compressed. Gives it opened for reading, or null if that fails, which the caller has to
// check.
clv_tiff code_anew(TIFF *tiff, const tiff_layout &layout, const std::string &path)
{
    tiff_page_settings settings{.predictor = PREDICTOR_NONE,
                                .fill_order = FILLORDER_MSB2LSB,
                                .planes = PLANARCONFIG_CONTIG,
                                .tiled = false};
    // Fax codings become Group 4, which loses nothing; uncompressed data stays so, and the others,
    // LZW among them, become deflate.
    switch (layout.compression) {
    case COMPRESSION_NONE: break;
    case COMPRESSION_CCITTRLE:
    case COMPRESSION_CCITTFAX3:
    case COMPRESSION_CCITTFAX4: settings.compression = COMPRESSION_CCITTFAX4; break;
    default: settings.compression = COMPRESSION_DEFLATE;
    }
    if (settings.compression)
        settings.rows_per_strip = tiff_page_settings::WHOLE_PAGE;
    int page_number = -1;
    clv_tiff out = clv_TIFFOpen(path.c_str(), "wb8"); // the high byte first, and never too large
    if (!out || !copy_directory(tiff, out.get(), settings, page_number) || !TIFFWriteDirectory(out.get()))
        fail("do_tiff_image: ERROR: convert tiff file");
    // Closing completes the file; only then can it be opened for reading.
    out.reset();
    return clv_TIFFOpen(path.c_str(), "r");
}

// Sets what the samples mean. False: a document cannot have such samples.
bool read_colours(TIFF *tiff, const tiff_layout &layout, pdf_page &page,
                  std::vector<pdf_palette_entry> &palette)
{
    // A missing tag counts as white being zero.
    const int photometric = tiff_tag(tiff, TIFFTAG_PHOTOMETRIC, uint16_t{PHOTOMETRIC_MINISWHITE});
    constexpr int DEPTHS[] = {1, 2, 4, 8, 16};
    // Signed or floating-point samples and odd depths are refused, and separate planes pass only
    // with 8 bits.
    if (std::find(std::begin(DEPTHS), std::end(DEPTHS), layout.bits) == std::end(DEPTHS) ||
        tiff_tag(tiff, TIFFTAG_SAMPLEFORMAT, uint16_t{SAMPLEFORMAT_UINT}) != SAMPLEFORMAT_UINT ||
        (layout.separate() && layout.bits != 8))
        return false;
    page.bits = layout.bits;
    // YCbCr passes only as JPEG, whose decoder turns it into red, green and blue. Under another
    // compression the samples would be taken for RGB.
    if (layout.samples == 3) {
        page.colour = PDF_RGB;
        return photometric == PHOTOMETRIC_RGB ||
               (photometric == PHOTOMETRIC_YCBCR && layout.compression == COMPRESSION_JPEG);
    }
    uint16_t *red, *green, *blue;
    if (photometric == PHOTOMETRIC_PALETTE && TIFFGetField(tiff, TIFFTAG_COLORMAP, &red, &green, &blue)) {
        // The colour map has 16 bits for each part, of which the high byte is kept: 65535 becomes
        // 255. The limit of 8 bits keeps the loop to 256 entries; deeper palettes are refused
        // below.
        for (int i = 0; i < 1 << std::min<int>(layout.bits, 8); ++i)
            palette.push_back({static_cast<uint8_t>(blue[i] >> 8), static_cast<uint8_t>(green[i] >> 8),
                               static_cast<uint8_t>(red[i] >> 8), 0});
        page.colour = PDF_PALETTE;
        page.palette = palette;
        return layout.samples == 1 && layout.bits <= 8;
    }
    page.colour = layout.bits == 1 ? PDF_BILEVEL : PDF_GREY;
    page.white_is_zero = photometric == PHOTOMETRIC_MINISWHITE;
    // Grey with a second sample, such as alpha, is refused, and so is a palette image without its
    // colour map.
    return layout.samples == 1 && (page.white_is_zero || photometric == PHOTOMETRIC_MINISBLACK);
}

// JPEG data in pieces that nothing joins.
void write_as_jpeg(const open_page &in)
{
    const page_file jpeg{in.work / "jpeg.tmp", ""};
    if (clv_tiff2jpeg(in.source.image.c_str(), jpeg.image.c_str()) != 0)
        fail("do_tiff_image: ERROR: convert to jpeg");
    // The header is read from the new JPEG, which has no info file. The colour profile is not
    // passed on.
    open_page page{in.pdf, jpeg, page_picture_header(jpeg.image, jpeg.info), "", in.work};
    do_jpeg_image(page);
}

// Takes over the TIFF, from a BMP too, and closes it on return unless in.unread gets it. Null is
// reported as an error here, so callers need not check.
void write_tiff(open_page &in, clv_tiff tiff)
{
    if (!tiff)
        fail("do_tiff_image: ERROR: open");
    tiff_layout layout = tiff_read_layout(tiff.get());
    pdf_page page = page_as_stored(in);
    std::vector<pdf_palette_entry> palette;
    if (!read_colours(tiff.get(), layout, page, palette))
        return write_picture(in);
    if (layout.compression == COMPRESSION_JPEG) {
        // Empty when the pieces cannot be joined; then the whole image is converted to a new JPEG.
        const std::string jpeg = tiff_jpeg(tiff.get(), layout);
        page.filter = PDF_DCT;
        return jpeg.empty() ? write_as_jpeg(in) : write_data(in, page, jpeg);
    }
    std::optional<pdf_filter> filter = filter_of(tiff.get(), layout);
    // Decided before the conversion below: coding anew reads the data, and the copy is only a work
    // file, so neither case is handed on as unread.
    const bool stays_unread = filter && filter != PDF_RAW;
    if (!filter) {
        LogPrint(0, "pdfassemble: do_tiff_image: convert tiff file >%s<\n", in.source.image.c_str());
        tiff = code_anew(tiff.get(), layout, in.work / "tif.tmp");
        // Strips and fill order below are those of the copy, while page still tells what the
        // samples of the original mean.
        layout = tiff ? tiff_read_layout(tiff.get()) : layout;
        if (!tiff || !(filter = filter_of(tiff.get(), layout)))
            fail("do_tiff_image: ERROR: convert tiff file");
    }
    page.filter = *filter;
    pdfassemble_new_page(in.pdf, page);
    for (uint32_t strip = 0; strip < TIFFNumberOfStrips(tiff.get()); ++strip) {
        std::string data = tiff_read_strip(tiff.get(), strip);
        if (page.filter == PDF_RAW) { // there can be a gap after its rows
            // The last strip can be shorter: with 250 rows in strips of 100, strip 2 has min(100,
            // 250 - 200) = 50. The resize only cuts, since it takes the smaller size.
            const uint32_t rows = std::min(layout.chunk_length, layout.length - strip * layout.chunk_length);
            data.resize(std::min<size_t>(data.size(), layout.row_size() * rows));
        }
        // A document takes the highest bit of a byte as the first pixel.
        if (layout.fill_order == FILLORDER_LSB2MSB)
            TIFFReverseBits(reinterpret_cast<uint8_t *>(data.data()), static_cast<tmsize_t>(data.size()));
        pdfassemble_write_data(in.pdf, data.data(), data.size());
    }
    pdfassemble_page_end(in.pdf);
    // Only now, as the loop still needed the handle.
    if (stays_unread)
        in.unread = std::move(tiff);
}

void do_tiff_image(open_page &in) { write_tiff(in, clv_TIFFOpen(in.source.image.c_str(), "r")); }

// ---- PDF ----

void do_pdf_image(open_page &in)
{
    const std::optional<pdf_image> image = image_via_pdfimages(in.source.image.c_str());
    if (!image)
        fail("do_pdf_image: ERROR: no single image");
    // Size, colours and filter come from the image within the PDF; in.header is empty for this
    // format.
    pdf_page page = image->page;
    page.icc_profile = image->icc_profile;
    write_data(in, page, image->data);
    // The page is already complete here, so this only supplies the TIFF for whoever reads the data
    // later.
    if (page.filter == PDF_G4)
        in.unread = openSrcImage(in.source.image.c_str()).tiff;
}

// The first row with the format is taken, and a format without a row is refused. The name is only
// for the log.
constexpr struct {
    img_type format;
    const char *name;
    void (*write)(open_page &in);
} WRITERS[] = {
    {IMG_TYPE_PNM_P4, "pnm p4 (pbm)", do_pnm_image},
    {IMG_TYPE_PNM_P5, "pnm p5 (pgm)", do_pnm_image},
    {IMG_TYPE_PNM_P6, "pnm p6 (ppm)", do_pnm_image},
    {IMG_TYPE_PNM_P1, "pnm p1", do_pnm_image},
    {IMG_TYPE_PNM_P2, "pnm p2", do_pnm_image},
    {IMG_TYPE_PNM_P3, "pnm p3", do_pnm_image},
    {IMG_TYPE_PNM_TEST, "pnm test", do_pnm_image},
    {IMG_TYPE_JFIF, "jfif", do_jpeg_image},
    {IMG_TYPE_JFXX, "jfxx", do_jpeg_image},
    {IMG_TYPE_JPEG, "jpeg", do_jpeg_image},
    {IMG_TYPE_TIFF, "tiff", do_tiff_image},
    {IMG_TYPE_TIFF64, "tiff64", do_tiff_image},
    {IMG_TYPE_BMP, "bmp", do_bmp_image},
    {IMG_TYPE_PNG, "png", do_png_image},
    {IMG_TYPE_PDF, "pdf", do_pdf_image},
};

} // namespace

clv_tiff add_page(pdfassemble &pdf, const page_file &page, work_folder &work)
{
    const int format = clv_read_img_format(page.image.c_str());
    auto writer = std::find_if(std::begin(WRITERS), std::end(WRITERS),
                               [&](const auto &row) { return row.format == format; });
    if (writer == std::end(WRITERS))
        fail(clv_strdup_printf("ERROR image type none %d", format));
    LogPrint(0, "pdfassemble: image type %s >%s<\n", writer->name, page.image.c_str());
    // A PDF gets an empty header, since its writer does not use one.
    open_page in{pdf, page,
                 format == IMG_TYPE_PDF ? clv_img_header() : page_picture_header(page.image, page.info),
                 icc_profile_of(page.image), work};
    writer->write(in);
    // Null unless the writer has left a TIFF whose data is still unread.
    return std::move(in.unread);
}
