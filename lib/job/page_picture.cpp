/*
 * Finds out what resolution a page's picture has, and hands the picture to outside programs in a
 * form that they take. page_picture_header joins the image's own header with the info file, and
 * read_page fills what is still missing, so that later code can divide by a resolution.
 * page_picture_suits compares the file's own header with that result and with the limits of the
 * reader. page_picture_write makes a substitute: a JPEG is copied with a new resolution where that
 * is enough, else the picture is decoded and written anew.
 */
#include "job/page_picture.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "foundation/min_lex.h"
#include "image/icc_profile.h"
#include "image/img_bmp.h"
#include "image/img_raster.h"
#include "image/img_reader.h"
#include "image/tiff_rows.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <filesystem>

namespace
{

constexpr int USUAL_DPI = 300;

struct dots {
    int x = 0, y = 0; // per inch
};

// Some files say 1, which stands for nothing.
bool has_dots(const clv_img_header &header) { return header.x_dpi > 1 && header.y_dpi > 1; }

// 0, logged: the info file cannot be read.
dots noted_dots(const std::string &info)
{
    // A page without an info file gives 0 and no line in the log, unlike a path that does not
    // open.
    if (info.empty())
        return {};
    const auto file = kvn_cfg_read(info.c_str());
    if (!file) {
        LogPrint(0, "page_picture: ERROR: open img info file   >%s<\n", info.c_str());
        return {};
    }
    // Version 0 has one number for both sides, inside the text of its settings. A missing or
    // negative one ends as 0, which page_picture_header takes as nothing noted.
    if (file->version == 0) { // of an old scanner
        const std::string settings = kvn_cfg_id_get_str(file->root, "settings", nullptr);
        const int dpi = min_lex_split_msg_get_int(min_lex_split_msg(settings.c_str(), '+', ':'), "dpi", 0);
        if (dpi < 1)
            LogPrint(0, "page_picture: ERROR: read dpi >%s<\n", info.c_str());
        return {std::max(dpi, 0), std::max(dpi, 0)};
    }
    const auto number = [&](const char *key) { return kvn_cfg_id_get_int(file->root, key, 0); };
    const int x = number("image_x_dpi"), y = number("image_y_dpi");
    // Two different sides, such as 200 and 100, are returned as they are. Equal ones go on to the
    // keys for a single number, image_ppi before image_dpi. In both places 1 and less count as
    // missing.
    if (x > 1 && y > 1 && x != y)
        return {x, y};
    for (const char *key : {"image_ppi", "image_dpi"})
        if (const int dpi = number(key); dpi > 1)
            return {dpi, dpi};
    return {USUAL_DPI, USUAL_DPI};
}

// ---- for outside programs ----

// The text recognition leaves profiles out of its documents, and many viewers do not know any.
bool has_own_colours(const std::string &image) { return icc_matters(icc_profile_of(image)); }

bool is_jpeg(int format)
{
    return format == IMG_TYPE_JFIF || format == IMG_TYPE_JFXX || format == IMG_TYPE_JPEG;
}

// Kinds that the text recognition leaves out without a word, turns, or stops at.
bool is_readable_tiff(const std::string &image)
{
    const clv_tiff tiff = clv_TIFFOpen(image.c_str(), "r");
    if (!tiff)
        return true; // it will say why not
    const tiff_layout page = tiff_read_layout(tiff.get());
    const auto tag = [&](uint32_t number, uint16_t otherwise) {
        return tiff_tag(tiff.get(), number, otherwise);
    };
    const int photometric = tag(TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    // This decides how many samples are asked for below: three for RGB and for YCbCr with three,
    // else one. RGB with an alpha channel has four and is refused, and so is CMYK.
    const bool has_colours =
        photometric == PHOTOMETRIC_RGB || (photometric == PHOTOMETRIC_YCBCR && page.samples == 3);
    // Photometric numbers up to YCbCr are 0 to 6, so CIELAB, which is 8, falls out. A missing
    // sample format counts as unsigned.
    return !page.tiled && !page.separate() && page.bits <= 8 && page.samples == (has_colours ? 3 : 1) &&
           photometric <= PHOTOMETRIC_YCBCR &&
           tag(TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_UINT) == SAMPLEFORMAT_UINT;
}

// page_picture_suits and page_picture_write both start from this, so they judge by the same
// numbers. Afterwards both sides are above 1.
clv_img_header read_page(const std::string &image, const std::string &info)
{
    clv_img_header page = page_picture_header(image, info);
    if (!has_dots(page))
        page.x_dpi = page.y_dpi = USUAL_DPI;
    return page;
}

// The file as it is, with a resolution in its first segment.
bool write_jpeg(const std::string &image, const clv_img_header &page, const std::string &file)
{
    using namespace std::string_view_literals;
    // UNIT, X and Y count from the start of the segment, which lies behind the two bytes that open
    // a JPEG. Its 18 bytes are 2 of the marker and the 16 that its length field, 0x10, counts.
    constexpr size_t START = 2, SIZE = 18, UNIT = 11, X = 12, Y = 14; // without a thumbnail
    const auto jpeg = clv_read_file(image.c_str());
    if (!jpeg || jpeg->size() < START + SIZE)
        return false;
    // The length is compared, too: a JFIF segment with a thumbnail is longer and does not match.
    // It then stays in the file, behind the new one.
    const bool is_there = std::string_view(*jpeg).substr(START).starts_with("\xff\xe0\0\x10JFIF\0"sv);
    std::string first =
        is_there ? jpeg->substr(START, SIZE) : std::string("\xff\xe0\0\x10JFIF\0\1\1\0\0\0\0\0\0\0"sv);
    // High byte first, as JPEG has it: 300 is 0x012C and becomes 01 2C.
    const auto put = [&](size_t at, int value) {
        first[at] = static_cast<char>(value >> 8);
        first[at + 1] = static_cast<char>(value);
    };
    first[UNIT] = 1; // inch
    put(X, page.x_dpi);
    put(Y, page.y_dpi);
    // A matching segment is replaced, so the size stays; otherwise the file grows by 18 bytes. The
    // compressed picture is copied untouched and loses nothing.
    return replace_file(file.c_str(), jpeg->substr(0, START) + first +
                                          jpeg->substr(START + (is_there ? SIZE : 0))) == REPLACE_OK;
}

// Of 8 bits a sample, or of one; with as many dots on both sides.
img_raster_ptr read_plain(const std::string &image, const clv_img_header &page)
{
    const img_raster_ptr whole = img_raster_read_reduced(image, 1);
    if (!whole)
        return {};
    img_raster plain = *whole;
    if (page.bits == 1 && plain.samples == 1)
        plain.bits = 1;
    const img_raster_ptr all = std::make_shared<img_raster>(plain);
    if (page.x_dpi == page.y_dpi)
        return all;
    // The coarser side is stretched to the finer one, so that no detail goes. With 1000 x 1000
    // dots at 200 x 100 dpi, right stays 1000 and bottom becomes 1000 * 200 / 100 = 2000.
    const int dpi = std::max(page.x_dpi, page.y_dpi);
    const double width = plain.width, height = plain.height, right = width * dpi / page.x_dpi,
                 bottom = height * dpi / page.y_dpi;
    return img_raster_rectify(all, {{{0, 0}, {width, 0}, {width, height}, {0, height}}},
                              {{{0, 0}, {right, 0}, {right, bottom}, {0, bottom}}});
}

} // namespace

clv_img_header page_picture_header(const std::string &image, const std::string &info)
{
    clv_img_header header = clv_img_check_get_wh(image.c_str());
    const img_reader *reader = img_reader_of(header.format);
    // Scanners leave it out of BMP files, or put in what is none.
    const bool is_noted = reader == &pnm_reader || reader == &bmp_reader;
    // One usable side alone is dropped, too.
    if (!has_dots(header))
        header.x_dpi = header.y_dpi = 0;
    // For PNM and BMP the info file goes first, and the header's numbers stay only if it gives 0.
    // For other kinds it is asked only if the header has none.
    if (const dots noted = is_noted || !has_dots(header) ? noted_dots(info) : dots(); noted.x > 0) {
        header.x_dpi = noted.x;
        header.y_dpi = noted.y;
    }
    return header;
}

bool page_picture_suits(const std::string &image, const std::string &info, page_reader reader)
{
    const clv_img_header own = clv_img_check_get_wh(image.c_str()), page = read_page(image, info);
    if (own.format == IMG_TYPE_NONE) // none of these kinds
        return true;
    // A resolution that is merely noted elsewhere, or assumed, is unknown to a program that sees
    // only the image, so such a file does not do.
    if (own.x_dpi != page.x_dpi || own.y_dpi != page.y_dpi || own.format == IMG_TYPE_PNM_TEST)
        return false;
    // ImageMagick mirrors some TIFF pages that lie on their side, and turns no page's resolution.
    if (own.orientation != 1 && (reader == READS_PLAIN || !is_jpeg(own.format) || own.x_dpi != own.y_dpi))
        return false;
    if (own.format == IMG_TYPE_BMP) {
        const auto bmp = clv_bmp_open_file(image.c_str(), CLV_BMP_CHECK);
        std::error_code error;
        // If the size cannot be read, file_size gives its largest value instead of throwing. That
        // does not match, and the answer is false.
        if (!bmp || bmp->file_size != std::filesystem::file_size(image, error))
            return false; // nobody else reads one with bytes behind it
    }
    const bool is_tiff = own.format == IMG_TYPE_TIFF || own.format == IMG_TYPE_TIFF64;
    // The TIFF is opened last, when everything else suits.
    return reader == READS_PICTURES || (!has_own_colours(image) && own.x_dpi == own.y_dpi && !own.inks &&
                                        (!is_tiff || is_readable_tiff(image)));
}

bool page_picture_write(const std::string &image, const std::string &info, page_reader reader,
                        const std::string &file)
{
    const clv_img_header page = read_page(image, info);
    const bool reads_all = reader == READS_PICTURES, is_upright = page.orientation == 1,
               is_even = page.x_dpi == page.y_dpi;
    // For ImageMagick a turned JPEG may be copied if both sides have one resolution, as turning
    // does not change it then. A JFIF segment declares YCbCr colours, so a JPEG with unmarked_rgb
    // is decoded instead.
    if (is_jpeg(page.format) && !page.unmarked_rgb &&
        (reads_all ? is_upright || is_even : is_upright && is_even && !page.inks && !has_own_colours(image)))
        return write_jpeg(image, page, file);
    const img_raster_ptr picture = reads_all ? img_raster_read(image) : read_plain(image, page);
    if (!picture)
        return false;
    img_raster told = *picture;
    // read_plain has brought both sides to the finer resolution: a page of 200 x 100 is marked 200
    // x 200 for the plain reader, and stays 200 x 100 for ImageMagick.
    told.x_dpi = reads_all ? page.x_dpi : std::max(page.x_dpi, page.y_dpi);
    told.y_dpi = reads_all ? page.y_dpi : told.x_dpi;
    return img_raster_write(told, file);
}
