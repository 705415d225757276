/*
 * Runs tiffassemble() jobs on small generated files and inspects the result with libtiff or
 * clv_load_image. A test typically writes `source`, runs a job into `output` and compares what a
 * viewer would show, the tags, or the coded bytes themselves. The helpers at the top read a page
 * back in these three ways; further down, others wrap the same test picture in PDF files or set
 * unusual tags. The last tests check result codes, and that a job that fails leaves the old output
 * as it was.
 */
#include "image/tiffassemble.h"

#include "foundation/clv_str.h"
#include "image/clv_img_load.h"
#include "image/img_files.h"
#include "image/pdf_image.h"
#include "image/pdfassemble.h"
#include "platform/replace_file.h"
#include "temp_folder.h"

#include <fstream>
#include <gmock/gmock.h>
#include <random>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

constexpr uint32_t WHOLE_PAGE = tiff_page_settings::WHOLE_PAGE;
// Neither belongs to the ordinary tags of a page, so write_tagged describes both to libtiff before
// setting them.
constexpr uint32_t PRIVATE_TAG = 65000, DATE_TIME_ORIGINAL = 36867;

// A page of a file, open for reading.
clv_tiff open_page(const std::string &path, uint16_t page = 0)
{
    // The "c" stops libtiff from presenting one large strip as several small ones. Strips are seen
    // as they lie in the file, which stored_data and the checks of strip sizes need.
    clv_tiff tiff(TIFFOpen(path.c_str(), "rc"));
    // A page number past the end gives an empty handle, which callers use to find the last page.
    if (tiff && !TIFFSetDirectory(tiff.get(), page))
        tiff.reset();
    return tiff;
}

// What a viewer shows of it.
std::vector<uint32_t> look_at(const std::string &path, uint16_t page = 0)
{
    const clv_tiff tiff = open_page(path, page);
    uint32_t width = 0, height = 0;
    if (!tiff || !TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width) ||
        !TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height))
        return {};
    std::vector<uint32_t> pixels(width * height);
    // Each pixel comes as one number with red in the lowest byte, then green, blue and alpha. The
    // final 1 stops at the first decoding error, so a damaged page gives an empty result and not a
    // partly filled one.
    if (!TIFFReadRGBAImageOriented(tiff.get(), width, height, pixels.data(), ORIENTATION_TOPLEFT, 1))
        return {};
    return pixels;
}

template <class value>
value tag(const std::string &path, uint32_t number, uint16_t page = 0)
{
    // Stays zero when the tag is absent. `value` must be exactly the type libtiff stores for the
    // tag, as the pointer passes through variable arguments unchecked: uint16_t for the
    // compression, float for a resolution.
    value found{};
    TIFFGetField(open_page(path, page).get(), number, &found);
    return found;
}

std::string counted(const std::string &path, uint32_t number, size_t value_size = 1)
{
    // Works only for tags whose count libtiff hands out as 32 bits, such as the ICC profile, XMP
    // and tags it has no description of. value_size is the width of one value in bytes: three
    // shorts give 3 * 2 = 6 bytes.
    uint32_t count = 0;
    const char *values = nullptr;
    // `values` points into memory of the open file, so the handle must live until the string has
    // been copied.
    const clv_tiff tiff = open_page(path);
    return TIFFGetField(tiff.get(), number, &count, &values) ? std::string(values, count * value_size) : "";
}

std::string text(const std::string &path, uint32_t number)
{
    const char *value = nullptr;
    // Kept in a variable because the text belongs to the open file and is copied only in the
    // return statement.
    const clv_tiff tiff = open_page(path);
    return TIFFGetField(tiff.get(), number, &value) ? value : "";
}

// The page's image data as it lies in the file.
std::string stored_data(const std::string &path, uint16_t page = 0)
{
    const clv_tiff tiff = open_page(path, page);
    std::string data;
    // Joins the strips in order without decoding them, so two files compare equal only if the
    // coded data was copied and not made anew.
    for (uint32_t i = 0; i < TIFFNumberOfStrips(tiff.get()); ++i) {
        std::string strip(TIFFGetStrileByteCount(tiff.get(), i), '\0');
        TIFFReadRawStrip(tiff.get(), i, strip.data(), static_cast<tmsize_t>(strip.size()));
        data += strip;
    }
    return data;
}

// One conversion: a source file of this kind, the settings asked of the job, and how far the
// result may stray. With lossy at 0 every pixel has to be the same.
struct change {
    const char *name;
    tiff_kind source;
    tiff_page_settings page = {};
    double lossy = 0; // the mean difference that is near enough
};

// The kinds of source that many tests share. Fields not named keep the defaults of tiff_kind, and
// GRAY is nothing but those defaults.
const tiff_kind GRAY,
    FAX = {.bits = 1, .photometric = PHOTOMETRIC_MINISWHITE, .compression = COMPRESSION_CCITTFAX4},
    RGB = {.channels = 3, .photometric = PHOTOMETRIC_RGB},
    PLANES = {.channels = 3, .photometric = PHOTOMETRIC_RGB, .planes = PLANARCONFIG_SEPARATE},
    TILES = {.channels = 3, .photometric = PHOTOMETRIC_RGB, .tiled = true};

// The mean difference of their samples.
double difference(const std::vector<uint32_t> &a, const std::vector<uint32_t> &b)
{
    // Samples differ by 255 at most, so 1000 fails every limit. Pages that could not be read,
    // which look_at returns empty, can thus never pass as equal, not even to each other.
    if (a.empty() || a.size() != b.size())
        return 1000;
    double sum = 0;
    // Compares red, green and blue in the three low bytes and leaves out alpha. If one of the
    // three is off by 24 in every pixel, the mean is 24 / 3 = 8.
    for (size_t i = 0; i < a.size(); ++i)
        for (int shift = 0; shift < 24; shift += 8)
            sum += std::abs(static_cast<int>(a[i] >> shift & 255) - static_cast<int>(b[i] >> shift & 255));
    return sum / 3 / static_cast<double>(a.size());
}

class tiffassemble_test : public testing::Test
{
protected:
    const temp_folder folder;
    // Both are built from folder, which has to be declared before them.
    const std::string source = folder / "source.tif", output = folder / "output.tif";
};

// Converts each kind of source to another layout, compression or bit order, then converts the
// result back to strips. Both times the picture must match the source within the limit of its row.
TEST_F(tiffassemble_test, pages_look_the_same_however_they_are_written)
{
    // A setting left out keeps what the source has, so `.tiled = false` is a request of its own:
    // tiles stay tiles without it. The limit is 8 where JPEG data has to be made anew, and 0
    // elsewhere, also where existing JPEG data is copied or only decoded.
    const change changes[] = {
        {"fax as it is", FAX},
        {"fax in one strip", FAX, {.rows_per_strip = WHOLE_PAGE}},
        {"fax in tiles", FAX, {.tiled = true}},
        {"fax uncompressed", FAX, {.compression = COMPRESSION_NONE}},
        {"fax as JBIG", FAX, {.compression = COMPRESSION_JBIG}},
        {"fax, lowest bit first", FAX, {.fill_order = FILLORDER_LSB2MSB}},
        {"grey as fax 3",
         {.bits = 1},
         {.compression = COMPRESSION_CCITTFAX3, .g3_options = GROUP3OPT_2DENCODING}},
        {"16 bits", {.bits = 16}, {.compression = COMPRESSION_LZW, .predictor = PREDICTOR_HORIZONTAL}},
        {"16 bits, big-endian", {.bits = 16, .mode = "wb"}},
        {"4-bit palette", {.bits = 4, .photometric = PHOTOMETRIC_PALETTE}, {.tiled = true}},
        {"colours as they are", RGB},
        {"Zstandard as it is",
         {.bits = 8, .compression = COMPRESSION_ZSTD, .predictor = PREDICTOR_HORIZONTAL}},
        {"LZMA as it is", {.bits = 8, .compression = COMPRESSION_LZMA, .predictor = PREDICTOR_HORIZONTAL}},
        {"colours in planes", RGB, {.planes = PLANARCONFIG_SEPARATE}},
        {"colours in planes of rows", RGB, {.planes = PLANARCONFIG_SEPARATE, .rows_per_strip = 1}},
        {"colours in planes of tiles", RGB, {.planes = PLANARCONFIG_SEPARATE, .tiled = true}},
        {"colours out of planes", PLANES, {.planes = PLANARCONFIG_CONTIG}},
        {"planes in one strip", PLANES, {.compression = COMPRESSION_DEFLATE, .rows_per_strip = WHOLE_PAGE}},
        {"planes in tiles", PLANES, {.tiled = true}},
        {"tiles as they are", TILES},
        {"tiles in strips", TILES, {.tiled = false}},
        {"tiles in planes", TILES, {.planes = PLANARCONFIG_SEPARATE}},
        {"other tiles", TILES, {.tile_width = 48, .tile_length = 16}},
        {"colours as JPEG", RGB, {.compression = COMPRESSION_JPEG}, 8},
        {"JPEG as it is", {.channels = 3, .photometric = PHOTOMETRIC_YCBCR, .compression = COMPRESSION_JPEG}},
        {"JPEG as LZW",
         {.channels = 3, .photometric = PHOTOMETRIC_YCBCR, .compression = COMPRESSION_JPEG},
         {.compression = COMPRESSION_LZW}},
        {"JPEG in one strip",
         {.channels = 3, .photometric = PHOTOMETRIC_YCBCR, .compression = COMPRESSION_JPEG},
         {.rows_per_strip = WHOLE_PAGE},
         8},
        {"JPEG in strips of no whole blocks",
         {.channels = 3, .photometric = PHOTOMETRIC_YCBCR, .compression = COMPRESSION_JPEG},
         {.rows_per_strip = 30},
         8},
    };
    for (const change &row : changes) {
        SCOPED_TRACE(row.name);
        write_tiff(source, {}, row.source);
        ASSERT_EQ(tiffassemble({.sources = {source}, .output = output, .page = row.page}), 0);
        EXPECT_LE(difference(look_at(source), look_at(output)), row.lossy);
        // The way there can differ, the way back ends at the same.
        ASSERT_EQ(tiffassemble({.sources = {output}, .output = output, .page = {.tiled = false}}), 0);
        EXPECT_LE(difference(look_at(source), look_at(output)), row.lossy);
    }
}

// ---- other image files ----

struct file_case {
    const char *name;
    // Writes the file under the name given; the name's ending says nothing about the format.
    std::function<void(const std::string &path)> write;
    // The tags expected in the TIFF file made from it, not properties of the file itself.
    int compression, photometric, bits;
};

// A PDF file of one page with a coded image.
void write_pdf(const std::string &path, const pdf_page &page, const std::string &data)
{
    // The data must already be coded as page.filter says, since it goes in as it is.
    replace_file(path.c_str(), [&](FILE *out) {
        auto pdf = pdfassemble_start(out);
        pdfassemble_new_page(*pdf, page);
        pdfassemble_write_data(*pdf, data.data(), data.size());
        pdfassemble_page_end(*pdf);
        pdfassemble_finish(*pdf);
        return 0;
    });
}

// 36 points are half an inch, so 100 pixels make 200 dpi. 60 rows would need 21.6 points, and 22
// is the nearest whole number.
constexpr pdf_page A_PAGE = {.width = 36, .height = 22, .image_width = 100, .image_height = 60}; // 200 dpi

void write_fax_pdf(const std::string &path)
{
    const std::string tiff = path + ".tif";
    write_tiff(tiff, {}, FAX);
    // Joins the strips first. Each Group 4 strip is coded from a fresh start, while the PDF image
    // takes one continuous stream, so several strips set end to end would not decode.
    tiffassemble({.sources = {tiff}, .output = tiff, .page = {.rows_per_strip = WHOLE_PAGE}});
    pdf_page page = A_PAGE;
    page.colour = PDF_BILEVEL;
    page.filter = PDF_G4;
    // Goes with PHOTOMETRIC_MINISWHITE in FAX; without it the picture would come out as a
    // negative.
    page.white_is_zero = true;
    write_pdf(path, page, stored_data(tiff));
}

void write_jpeg_pdf(const std::string &path)
{
    // The path first holds the JPEG file itself. It is read back completely before write_pdf puts
    // the PDF file in its place.
    write_jpeg(path, {});
    pdf_page page = A_PAGE;
    page.filter = PDF_DCT;
    write_pdf(path, page, read_text(path));
}

void write_raw_pdf(const std::string &path)
{
    std::string data;
    // The test picture has 60 rows of 100 pixels, so this collects 60 * 300 = 18000 bytes without
    // any padding, as A_PAGE describes them.
    for (int y = 0; y < 60; ++y)
        for (uint8_t sample : test_page().row(y, 3, 8))
            data += static_cast<char>(sample);
    write_pdf(path, A_PAGE, data);
}

// Turns files of each format into a TIFF page. The tags must be those in the table, and the
// decoded pixels must equal those of the source exactly, which works for JPEG too because its data
// is not coded again.
TEST_F(tiffassemble_test, every_kind_of_image_file_becomes_a_page)
{
    // These build the writers for the table. The inner functions capture by value, because they
    // are called long after `kind` has gone out of scope.
    auto jpeg = [](jpeg_kind kind) { return [=](const std::string &path) { write_jpeg(path, {}, kind); }; };
    auto png = [](png_kind kind) { return [=](const std::string &path) { write_png(path, {}, kind); }; };
    auto bmp = [](bmp_kind kind) { return [=](const std::string &path) { write_bmp(path, {}, kind); }; };
    auto pnm = [](const char *magic, int maximum = 255) {
        return [=](const std::string &path) { write_pnm(path, {}, magic, maximum); };
    };
    // The numbers are the expected compression, photometric interpretation and bits per sample.
    // The bits are those of the output and may differ from the source: a grey PNG of 1 bit becomes
    // a page of 8 bits, a black and white palette stays at 1.
    const file_case files[] = {
        {"jpeg", jpeg({}), COMPRESSION_JPEG, PHOTOMETRIC_YCBCR, 8},
        {"jpeg grey", jpeg({.channels = 1}), COMPRESSION_JPEG, PHOTOMETRIC_MINISBLACK, 8},
        {"jpeg progressive", jpeg({.progressive = true}), COMPRESSION_JPEG, PHOTOMETRIC_YCBCR, 8},
        {"jpeg cmyk", jpeg({.channels = 4}), COMPRESSION_LZW, PHOTOMETRIC_RGB, 8},
        {"tiff cmyk",
         [](const std::string &path) {
             write_tiff(path, {}, {.channels = 4, .photometric = PHOTOMETRIC_SEPARATED});
         },
         COMPRESSION_NONE, PHOTOMETRIC_RGB, 8},
        {"png", png({}), COMPRESSION_NONE, PHOTOMETRIC_RGB, 8},
        {"png 16", png({.bits = 16}), COMPRESSION_NONE, PHOTOMETRIC_RGB, 16},
        {"png grey 1", png({PNG_COLOR_TYPE_GRAY, 1}), COMPRESSION_NONE, PHOTOMETRIC_MINISBLACK, 8},
        {"png palette 1", png({PNG_COLOR_TYPE_PALETTE, 1}), COMPRESSION_NONE, PHOTOMETRIC_MINISBLACK, 1},
        {"png palette 1, white first",
         png({.color_type = PNG_COLOR_TYPE_PALETTE, .bits = 1, .white_first = true}), COMPRESSION_NONE,
         PHOTOMETRIC_MINISWHITE, 1},
        {"png palette 2", png({PNG_COLOR_TYPE_PALETTE, 2}), COMPRESSION_NONE, PHOTOMETRIC_PALETTE, 8},
        {"png seen through", png({.color_type = PNG_COLOR_TYPE_RGB_ALPHA}), COMPRESSION_NONE, PHOTOMETRIC_RGB,
         8},
        {"png interlaced", png({.interlaced = true}), COMPRESSION_NONE, PHOTOMETRIC_RGB, 8},
        {"bmp 1", bmp({.bits = 1, .white_first = true}), COMPRESSION_PACKBITS, PHOTOMETRIC_PALETTE, 1},
        {"bmp 4", bmp({.bits = 4}), COMPRESSION_PACKBITS, PHOTOMETRIC_PALETTE, 4},
        {"bmp 24", bmp({}), COMPRESSION_PACKBITS, PHOTOMETRIC_RGB, 8},
        {"bmp 32, top first", bmp({.bits = 32, .top_down = true}), COMPRESSION_PACKBITS, PHOTOMETRIC_RGB, 8},
        {"pnm 1", pnm("P1"), COMPRESSION_NONE, PHOTOMETRIC_MINISBLACK, 8},
        {"pnm 4", pnm("P4"), COMPRESSION_PACKBITS, PHOTOMETRIC_MINISWHITE, 1},
        {"pnm 5", pnm("P5"), COMPRESSION_PACKBITS, PHOTOMETRIC_MINISBLACK, 8},
        {"pnm 5 up to 200", pnm("P5", 200), COMPRESSION_NONE, PHOTOMETRIC_MINISBLACK, 8},
        {"pnm 6", pnm("P6"), COMPRESSION_PACKBITS, PHOTOMETRIC_RGB, 8},
        {"pnm 6 of 16 bits", pnm("P6", 65535), COMPRESSION_PACKBITS, PHOTOMETRIC_RGB, 16},
    };
    for (const file_case &row : files) {
        SCOPED_TRACE(row.name);
        // Whatever the format, it is stored as source.tif, so the job has to recognise it by its
        // contents.
        row.write(source);
        ASSERT_EQ(tiffassemble({.sources = {source}, .output = output}), 0);
        EXPECT_EQ(tag<uint16_t>(output, TIFFTAG_COMPRESSION), row.compression);
        EXPECT_EQ(tag<uint16_t>(output, TIFFTAG_PHOTOMETRIC), row.photometric);
        EXPECT_EQ(tag<uint16_t>(output, TIFFTAG_BITSPERSAMPLE), row.bits);
        // PNM files have no place for a resolution. The output then has no such tag either, and
        // tag() gives 0.
        const bool tells = !std::string(row.name).starts_with("pnm");
        EXPECT_EQ(tag<float>(output, TIFFTAG_XRESOLUTION), tells ? 200 : 0);
        const auto before = clv_load_image(source.c_str()), after = clv_load_image(output.c_str());
        ASSERT_TRUE(before.image && after.image);
        // Rows can be compared byte by byte only if both images are grey or both are in colour.
        ASSERT_EQ(before.image->pixel_type == CLV_IMG_GRAY, after.image->pixel_type == CLV_IMG_GRAY);
        // Compares just the 100 pixels of each row and names the first row that differs.
        for (int y = 0; y < 60; ++y)
            ASSERT_EQ(memcmp(before.image->row(y), after.image->row(y),
                             static_cast<size_t>(100 * before.image->bytes_per_pixel())),
                      0)
                << y;
    }
}

// A clear palette entry whose colour is black has to be shown as the white paper behind it.
TEST_F(tiffassemble_test, what_is_clear_in_a_palette_is_not_black)
{
    write_png(source, {}, {.color_type = PNG_COLOR_TYPE_PALETTE, .bits = 4, .black_is_clear = true});
    ASSERT_EQ(tiffassemble({.sources = {source}, .output = output}), 0);
    // Row 59 is the last of the 60. Its first sample has to be 255, white.
    EXPECT_EQ(clv_load_image(output.c_str()).image->row(59)[0], 255);
}

// Builds tiny BMP files by hand, 4 pixels wide and 2 high, in an OS/2 form and with the ways of
// packing runs, and compares every pixel.
TEST_F(tiffassemble_test, old_kinds_of_bmp_files_are_read)
{
    using namespace std::string_literals;
    // The suffix s is needed here and below: a plain literal would end at its first zero byte.
    const std::string red = "\0\0\xff"s, blue = "\xff\0\0"s; // stored blue first
    const std::string file = "BM" + std::string(8, '\0');
    const std::string sizes = "\4\0\0\0\2\0\0\0\1\0"s; // 4 x 2
    // Builds everything before the pixels for the newer header: `bits` is the depth of a pixel and
    // `runs` the number of the packing method, 1 for bytes and 2 for nibbles. The palette makes 0
    // red and 1 blue.
    auto info = [&](char bits, char runs) {
        return file + "\x3e\0\0\0\x28\0\0\0"s + sizes + bits + "\0"s + runs + std::string(15, '\0') +
               "\2\0\0\0\0\0\0\0"s + red + "\0"s + blue + "\0"s;
    };
    // Each shows red, red, blue, blue over four red pixels.
    const struct {
        const char *name;
        std::string text;
    } files[] = {
        {"OS/2", file + "\x20\0\0\0\x0c\0\0\0\4\0\2\0\1\0\1\0"s + red + blue + "\0\0\0\0\x30"s +
                     std::string(20, '\0')},
        {"runs of bytes", info(8, 1) + "\4\0\0\0\2\0\2\1\0\1"s},
        {"bytes as they are", info(8, 1) + "\0\3\0\0\0\0\1\0\0\0\0\4\0\0\1\1\0\1"s},
        {"runs of nibbles", info(4, 2) + "\4\0\0\0\0\4\0\x11\0\1"s},
    };
    for (const auto &row : files) {
        SCOPED_TRACE(row.name);
        // Writes to the path that `source` names.
        folder.file("source.tif", row.text);
        ASSERT_EQ(tiffassemble({.sources = {source}, .output = output}), 0);
        // As look_at gives them, with alpha in the highest byte and red in the lowest.
        constexpr uint32_t RED = 0xff0000ff, BLUE = 0xffff0000;
        // BMP rows are stored from the bottom up. The four red pixels therefore come first in the
        // data and last here.
        EXPECT_THAT(look_at(output), ElementsAre(RED, RED, BLUE, BLUE, RED, RED, RED, RED));
    }
    folder.file("source.tif", info(8, 1) + "\4\0\0\0\2\0"s); // cut in the middle of the second row
    // A row that ends too soon makes the whole file unusable; it is not filled up with some
    // colour.
    EXPECT_EQ(tiffassemble({.sources = {source}, .output = output}), TIFFASSEMBLE_NO_SOURCE);
}

// Compares the coded bytes in the output with those of the source. Equal pictures would not be
// enough here, since coding a JPEG again loses quality.
TEST_F(tiffassemble_test, jpeg_and_fax_data_is_never_coded_again)
{
    // Density unit 2 counts in dots per centimetre: 118 * 2.54 = 299.7, which must come out as 300
    // dpi.
    write_jpeg(source, {}, {.density_unit = 2, .density = 118});
    ASSERT_EQ(tiffassemble({.sources = {source}, .output = output}), 0);
    const std::string jpeg = read_text(source);
    // The first 2 bytes are the start marker and the next 18 the JFIF segment, so the rest begins
    // at 20. The resolution it held is now in TIFF tags.
    EXPECT_TRUE(stored_data(output) == jpeg.substr(0, 2) + jpeg.substr(20)); // all but the JFIF segment
    EXPECT_EQ(tag<float>(output, TIFFTAG_XRESOLUTION), 300);

    using namespace std::string_literals;
    // Puts a profile segment behind the JFIF segment. Its length, hex 17 or 23, counts itself: 2
    // bytes of length, 12 of name with its zero, 2 for "part 1 of 1" and 7 of profile.
    folder.file("profile.jpg",
                jpeg.substr(0, 20) + "\xff\xe2\0\x17ICC_PROFILE\0\1\1profile"s + jpeg.substr(20));
    ASSERT_EQ(tiffassemble({.sources = {folder / "profile.jpg"}, .output = output}), 0);
    EXPECT_EQ(counted(output, TIFFTAG_ICCPROFILE), "profile");
    // The profile has moved to its tag and must not remain in the image data as well.
    EXPECT_TRUE(stored_data(output) == jpeg.substr(0, 2) + jpeg.substr(20));

    write_tiff(source, {}, FAX);
    // The output is also the first source, so its page has to survive being read and replaced in
    // one job.
    ASSERT_EQ(tiffassemble({.sources = {output, source}, .output = output}), 0);
    EXPECT_TRUE(stored_data(output, 0) == jpeg.substr(0, 2) + jpeg.substr(20));
    EXPECT_TRUE(stored_data(output, 1) == stored_data(source));
    // Fax data copied strip by strip decodes only with the same number of rows in each strip, so
    // this tag has to be taken over with it.
    EXPECT_EQ(tag<uint32_t>(output, TIFFTAG_ROWSPERSTRIP, 1), 16u);
}

// Goes from PDF back to TIFF for fax, raw and JPEG images, checking the compression, the
// resolution and the look. Then it asks image_via_pdfimages directly, and last tries a turned
// page.
TEST_F(tiffassemble_test, a_pdf_file_gives_its_one_image)
{
    const struct {
        void (*write)(const std::string &path);
        int compression;
        // The picture to expect. The rows below are filled in order, each with a comma expression
        // that writes `source` and then looks at it. The JPEG row writes nothing and so sees the
        // RGB file of the row before; changing the order would change what is expected.
        std::vector<uint32_t> page;
    } files[] = {{write_fax_pdf, COMPRESSION_CCITTFAX4, (write_tiff(source, {}, FAX), look_at(source))},
                 {write_raw_pdf, COMPRESSION_DEFLATE, (write_tiff(source, {}, RGB), look_at(source))},
                 {write_jpeg_pdf, COMPRESSION_JPEG, look_at(source)}};
    for (const auto &row : files) {
        // From here on `source` is a PDF file; the pictures to compare with were taken before.
        row.write(source);
        ASSERT_EQ(tiffassemble({.sources = {source}, .output = output}), 0);
        EXPECT_EQ(tag<uint16_t>(output, TIFFTAG_COMPRESSION), row.compression);
        // Worked out from the page: 100 pixels over 36 points are 200 dpi.
        EXPECT_EQ(tag<float>(output, TIFFTAG_XRESOLUTION), 200);
        EXPECT_LE(difference(look_at(output), row.page), row.compression == COMPRESSION_JPEG ? 8 : 0);
    }
    // `source` still holds the PDF file of the last row, made from a JPEG written with the same
    // settings, so the bytes can be compared.
    write_jpeg(folder / "same.jpg", {});
    const auto image = image_via_pdfimages(source.c_str());
    ASSERT_TRUE(image);
    EXPECT_TRUE(image->data == read_text(folder / "same.jpg"));
    EXPECT_EQ(image->page.width, A_PAGE.width);

    pdf_page turned = image->page;
    // A turned page keeps its data and carries the turn in the orientation, which has to arrive in
    // the TIFF tag.
    turned.orientation = ORIENTATION_RIGHTTOP;
    write_pdf(source, turned, image->data);
    ASSERT_EQ(tiffassemble({.sources = {source}, .output = output}), 0);
    EXPECT_EQ(tag<uint16_t>(output, TIFFTAG_ORIENTATION), ORIENTATION_RIGHTTOP);
}

// Whatever else a page shows would be lost with it, and what was covered could be seen again.
TEST_F(tiffassemble_test, a_pdf_page_is_its_picture_only_when_that_is_all_of_it)
{
    // A layer as object 9. HIDDEN goes into the document's catalog and switches that layer off;
    // without it the layer shows.
    const std::string LAYER = "9 0 obj <</Type /OCG /Name (Notes)>> endobj",
                      HIDDEN = "/OCProperties <</OCGs [9 0 R] /D <</OFF [9 0 R]>>>>";
    // `whole` is the default content, which draws the picture over the full page. `text` draws one
    // word, visible unless a text mode set before it says otherwise.
    const std::string whole = pdf_kind().content, text = " BT /T 9 Tf 4 4 Td (Lund) Tj ET";
    // Builds object 6, a form that the content draws as /F. In the same way the rows use object 7
    // as /G, object 8 as /H and object 9 as /L.
    const auto form = [](const std::string &entries, const std::string &content) {
        return "6 0 obj <</Type /XObject /Subtype /Form " + entries + " /Length " +
               std::to_string(content.size()) + ">>\nstream\n" + content + "\nendstream endobj";
    };
    // The page is 36 by 22 points unless a row says otherwise. With "-36 0 0 22 36 0 cm" the
    // picture's left edge lands at 36 and its right edge at 0, so it is mirrored: orientation 2. A
    // turn by the matrix and one by /Rotate add up, and may cancel: 8 with /Rotate 90 gives 1.
    // Graphics states add up too: after /G sets half opacity, /H changes only the blending, so the
    // page is still refused.
    const struct {
        pdf_kind pdf;
        int orientation; // of the page; 0: it is refused
    } pages[] = {
        {{}, 1},
        // turned and mirrored until it fills the page
        {{.content = "-36 0 0 22 36 0 cm /I Do"}, 2},
        {{.content = "-36 0 0 -22 36 22 cm /I Do"}, 3},
        {{.content = "1 0 0 -1 0 22 cm q 36 0 0 22 0 0 cm /I Do Q"}, 4},
        {{.content = "0 -22 -36 0 36 22 cm /I Do"}, 5},
        {{.content = "0 -22 36 0 0 22 cm /I Do"}, 6},
        {{.content = "0 22 36 0 0 0 cm /I Do"}, 7},
        {{.content = "0 22 -36 0 36 0 cm /I Do"}, 8},
        {{.page = "/Rotate 90"}, 6},
        {{.page = "/Rotate -90"}, 8},
        {{.content = "0 22 -36 0 36 0 cm /I Do", .page = "/Rotate 90"}, 1},
        {{.content = "72 0 0 44 10 10 cm /I Do", .page = "/CropBox [10 10 82 54] /MediaBox [0 0 99 99]"}, 1},
        {{.content = "36.2 0 0 21.8 0 0.1 cm /I Do"}, 1}, // rounded
        // how programs surround it
        {{.content = "q 0 0 36 22 re W n 1 1 1 rg 0 0 36 22 re f " + whole + " Q"}, 1},
        {{.content = "q 0 0 m 36 0 l 36 22 l 0 22 l h W* n /G gs " + whole + " Q",
          .objects = "7 0 obj <</ca 1 /BM /Normal /SMask /None>> endobj"},
         1},
        {{.content = "q 36 0 0 22 0 0 cm /F Do Q",
          .objects = form("/BBox [0 0 2 2] /Matrix [.5 0 0 .5 0 0]", "2 0 0 2 0 0 cm /I Do")},
         1},
        {{.content = whole + " 3 Tr" + text}, 1}, // words that nobody sees, for searching
        {{.content = text + " " + whole}, 1},
        {{.page = "/Annots [<</Subtype /Link /Rect [1 1 9 9]>>]"}, 1},
        {{.content = "/OC /L BDC " + whole + " EMC", .objects = LAYER}, 1}, // one that always shows
        // more than a picture
        {{.content = whole + text}, 0},
        {{.content = whole + " 0 0 9 9 re f"}, 0},
        {{.content = whole + " 1 1 1 rg 0 0 9 9 re f"}, 0},
        {{.content = whole + " q 9 0 0 9 0 0 cm /I Do Q"}, 0},
        {{.content = whole + " /F Do", .objects = form("/BBox [0 0 36 22]", "0 0 9 9 re f")}, 0},
        {{.content = whole + " BI /W 1 /H 1 /BPC 8 /CS /G ID x EI"}, 0},
        {{.page = "/Annots [<</Subtype /Square /Rect [1 1 9 9]>>]"}, 0},
        {{.content = text}, 0},
        // less than the page, or the picture
        {{.content = "30 0 0 18 3 2 cm /I Do"}, 0},
        {{.content = "36 0 0 11 0 0 cm /I Do"}, 0},
        {{.content = "72 0 0 44 0 0 cm /I Do"}, 0},
        {{.content = "36 3 -3 22 0 0 cm /I Do"}, 0},
        {{.content = "0 0 18 22 re W n " + whole}, 0},
        {{.content = "0 0 m 36 0 l 36 22 l h W n " + whole}, 0},
        {{.content = "7 Tr" + text + " " + whole}, 0},
        {{.content = "/G gs " + whole, .objects = "7 0 obj <</ca .5>> endobj"}, 0},
        {{.content = "q 36 0 0 22 0 0 cm /F Do Q", .objects = form("/BBox [0 0 1 .5]", "/I Do")}, 0},
        // not as it lies in its data
        {{.content = "/G gs /H gs " + whole,
          .objects = "7 0 obj <</ca .5>> endobj 8 0 obj <</BM /Normal>> endobj"},
         0},
        {{.content = "/G gs " + whole,
          .objects = "7 0 obj <</TR <</FunctionType 2 /Domain [0 1] /C0 [1] /C1 [0] /N 1>>>> endobj"},
         0},
        {{.content = "/OC /L BDC " + whole + " EMC", .objects = LAYER, .catalog = HIDDEN}, 0},
        {{.image = pdf_kind().image + " /OC 9 0 R", .objects = LAYER, .catalog = HIDDEN}, 0},
        {{.image = "/Width 8 /Height 1 /ImageMask true /BitsPerComponent 1",
          .data = "x",
          .content = "1 0 0 rg " + whole},
         0},
    };
    const std::string before = "what was there";
    for (const auto &row : pages) {
        SCOPED_TRACE(row.pdf.content + row.pdf.page);
        write_pdf_of_picture(source, row.pdf);
        // The stream is a temporary that closes at the end of this line, so the text is on disk
        // before the job starts.
        std::ofstream(output) << before;
        const int result = tiffassemble({.sources = {source}, .output = output});
        // A refused page counts as no source at all, which lets the caller tell it from a page
        // that was read.
        EXPECT_EQ(result, row.orientation ? TIFFASSEMBLE_OK : TIFFASSEMBLE_NO_SOURCE);
        if (row.orientation)
            EXPECT_EQ(tag<uint16_t>(output, TIFFTAG_ORIENTATION), row.orientation);
        else
            EXPECT_EQ(read_text(output), before);
    }
}

// Programs for printing store inks, and some scanners white as 0.
TEST_F(tiffassemble_test, a_pdf_file_gives_its_true_colours)
{
    // The test picture's rows as raw bytes, as they would lie in an uncompressed PDF image;
    // `inverted` swaps light and dark.
    const auto samples = [](int channels, int bits, bool inverted) {
        std::string data;
        for (int y = 0; y < test_page().height; ++y)
            for (const uint8_t each : test_page().row(y, channels, bits, inverted))
                data += static_cast<char>(each);
        return data;
    };
    const auto jpeg = [this](int channels, bool inverted) {
        // Uses `source` as a scratch file; only the bytes returned matter.
        write_jpeg(source, {}, {.channels = channels, .inverted = inverted});
        return read_text(source);
    };
    write_jpeg(source, {}, {.unmarked_rgb = true});
    std::string unnamed =
        read_text(source); // only the PDF file tells that its colours are red, green and blue
    // Numbers the three colour components 1, 2 and 3, in the frame header, where they start at
    // byte 10 and are 3 apart, and in the scan header, from byte 5 and 2 apart. The two must
    // agree, or the file could not be decoded.
    for (size_t i = 0; i < 3; ++i)
        unnamed[unnamed.find("\xff\xc0") + 10 + 3 * i] = unnamed[unnamed.find("\xff\xda") + 5 + 2 * i] =
            static_cast<char>(i + 1);
    // A strip of 60 rows is the whole picture, so the fax data is one stream as the PDF filter
    // expects it.
    write_tiff(output, {}, {.bits = 1, .compression = COMPRESSION_CCITTFAX4, .strip = 60});
    const std::string fax = stored_data(output);
    const tiff_kind bilevel = {.bits = 1};
    // Each row pairs the entries of an image with data that makes up for them, so that the picture
    // looks like a TIFF file of kind `same`. Inverted data with /Decode [1 0] is right again. With
    // the palette <FF00> and /Decode [1 0] a sample of 0 picks entry 1, which is black, so there
    // the data is not inverted.
    const struct {
        const char *entries;
        int bits;
        std::string data;
        tiff_kind same;
    } pictures[] = {
        {"/ColorSpace /DeviceGray /Decode [1 0]", 8, samples(1, 8, true), GRAY},
        {"/ColorSpace /DeviceGray /Decode [1 0]", 1, samples(1, 1, true), bilevel},
        {"/ImageMask true /Decode [1 0]", 1, samples(1, 1, true), bilevel},
        {"/ColorSpace /DeviceGray /Decode [1 0] /Filter /CCITTFaxDecode /DecodeParms <</K -1 /Columns 100>>",
         1, fax, bilevel},
        {"/ColorSpace [/Indexed /DeviceGray 1 <FF00>]", 1, samples(1, 1, true), bilevel},
        {"/ColorSpace [/Indexed /DeviceGray 1 <FF00>] /Decode [1 0]", 1, samples(1, 1, false), bilevel},
        {"/ColorSpace [/Indexed /DeviceRGB 1 <000000FFFFFE>] /Decode [1 0]", 1, samples(1, 1, true), bilevel},
        {"/ColorSpace [/Indexed /DeviceCMYK 1 <000000FF00000000>]", 1, samples(1, 1, false), bilevel},
        {"/ColorSpace /DeviceRGB /Decode [1 0 1 0 1 0]", 8, samples(3, 8, true), RGB},
        {"/ColorSpace /DeviceCMYK", 8, samples(4, 8, true), RGB},
        {"/ColorSpace /DeviceCMYK /Decode [1 0 1 0 1 0 1 0]", 8, samples(4, 8, false), RGB},
        {"/ColorSpace /DeviceGray /Filter /DCTDecode /Decode [1 0]", 8, jpeg(1, true), GRAY},
        {"/ColorSpace /DeviceRGB /Filter /DCTDecode /Decode [1 0 1 0 1 0]", 8, jpeg(3, true), RGB},
        {"/ColorSpace /DeviceRGB /Filter /DCTDecode /DecodeParms <</ColorTransform 0>>", 8, unnamed, RGB},
        {"/ColorSpace /DeviceCMYK /Filter /DCTDecode", 8, jpeg(4, true), RGB},
        {"/ColorSpace /DeviceCMYK /Filter /DCTDecode /Decode [1 0 1 0 1 0 1 0]", 8, jpeg(4, false), RGB},
    };
    for (const auto &row : pictures) {
        SCOPED_TRACE(row.entries);
        write_pdf_of_picture(source,
                             {.image = clv_strdup_printf("/Width 100 /Height 60 /BitsPerComponent %d %s",
                                                         row.bits, row.entries),
                              .data = row.data});
        ASSERT_EQ(tiffassemble({.sources = {source}, .output = output}), 0);
        // Taken before the next line overwrites `source` with the picture to compare with.
        const std::vector<uint32_t> page = look_at(output);
        write_tiff(source, {}, row.same);
        // JPEG may differ by 8. The others get 0.5 because the palette with FFFFFE misses white by
        // 1 in one of three samples, a mean of 1/3 at most.
        EXPECT_LE(difference(page, look_at(source)), strstr(row.entries, "DCT") ? 8 : 0.5);
    }
    // Only the first of three colours is reversed here. Such a picture must be refused, not
    // delivered in wrong colours.
    write_pdf_of_picture(source, {.image = "/Width 100 /Height 60 /BitsPerComponent 8 /ColorSpace /DeviceRGB "
                                           "/Decode [1 0 0 1 0 1]",
                                  .data = samples(3, 8, false)});
    EXPECT_NE(tiffassemble({.sources = {source}, .output = output}), 0);
}

// Red and blue are told the other way round, with numbers or by the page.
TEST_F(tiffassemble_test, a_pdf_file_without_a_profile_can_tell_its_colours_too)
{
    // The matrix has the values of the sRGB primaries with the first and the last group exchanged,
    // so what is stored as red is meant as blue.
    const std::string swapped = "[/CalRGB <</WhitePoint [.9505 1 1.089] /Gamma [2.2 2.2 2.2] /Matrix "
                                "[.1805 .0722 .9505 .3576 .7152 .1192 .4124 .2126 .0193]>>]";
    write_png(source, {}, {.profile = swapping_profile()});
    // The reference: the same samples in a PNG file whose profile swaps the colours, as the loader
    // shows them.
    const auto wanted = clv_load_image(source.c_str()).image;
    std::string colours;
    for (int y = 0; y < test_page().height; ++y)
        for (const uint8_t each : test_page().row(y, 3, 8))
            colours += static_cast<char>(each);
    // The first round names the calibrated space in the image itself. In the second the image says
    // only /DeviceRGB, so the swap can come only from object 10, which is written in both rounds.
    for (const std::string &space : {swapped, std::string("/DeviceRGB")}) {
        write_pdf_of_picture(source,
                             {.image = "/Width 100 /Height 60 /BitsPerComponent 8 /ColorSpace " + space,
                              .data = colours,
                              .objects = "10 0 obj " + swapped + " endobj"});
        ASSERT_EQ(tiffassemble({.sources = {source}, .output = output}), 0);
        const auto seen = clv_load_image(output.c_str()).image;
        ASSERT_TRUE(seen);
        double sum = 0;
        for (int y = 0; y < seen->height; ++y)
            for (int i = 0; i < 3 * seen->width; ++i)
                sum += std::abs(seen->row(y)[i] - wanted->row(y)[i]);
        // Numbers and a profile describe the same colours in different ways, so a mean of 3 levels
        // out of 255 is near enough.
        EXPECT_LE(sum / 3 / seen->width / seen->height, 3) << space;
    }
}

// ---- tags ----

void write_tagged(const std::string &path)
{
    // Writes an ordinary page first, then opens it again to add the tags, so the picture data
    // stays as write_tiff made it.
    write_tiff(path, {});
    const clv_tiff tiff = clv_TIFFOpen(path.c_str(), "r+");
    char name[] = "Private";
    // Describes the two tags with a count given at each call. TIFFSetField would refuse them
    // without this.
    const TIFFFieldInfo fields[] = {
        {PRIVATE_TAG, TIFF_VARIABLE2, TIFF_VARIABLE2, TIFF_SHORT, FIELD_CUSTOM, 1, 1, name},
        {DATE_TIME_ORIGINAL, TIFF_VARIABLE2, TIFF_VARIABLE2, TIFF_ASCII, FIELD_CUSTOM, 1, 1, name}};
    TIFFMergeFieldInfo(tiff.get(), fields, 2);
    const uint16_t values[] = {1, 2, 3};
    TIFFSetField(tiff.get(), PRIVATE_TAG, 3, values);
    // 20 counts the 19 characters and the closing zero.
    TIFFSetField(tiff.get(), DATE_TIME_ORIGINAL, 20, "2024:01:02 03:04:05");
    TIFFSetField(tiff.get(), TIFFTAG_MAKE, "maker");
    TIFFSetField(tiff.get(), TIFFTAG_MODEL, "model");
    TIFFSetField(tiff.get(), TIFFTAG_ICCPROFILE, 7, "profile");
    TIFFSetField(tiff.get(), TIFFTAG_XMLPACKET, 5, "<xmp>");
    TIFFSetField(tiff.get(), TIFFTAG_ORIENTATION, ORIENTATION_BOTRIGHT);
    // Page 7 of 9, numbers that no job here would make up by itself.
    TIFFSetField(tiff.get(), TIFFTAG_PAGENUMBER, 7, 9);
    // Writes the page's directory anew with the added tags and points the file to it.
    TIFFRewriteDirectory(tiff.get());
}

// Without any settings a job carries every tag checked here over to the output.
TEST_F(tiffassemble_test, tags_are_kept_private_ones_too)
{
    write_tagged(source);
    ASSERT_EQ(tiffassemble({.sources = {source}, .output = output}), 0);
    EXPECT_EQ(counted(output, PRIVATE_TAG, 2), counted(source, PRIVATE_TAG, 2));
    // Three shorts of 2 bytes. Without this line the comparison above would also pass if both
    // files lacked the tag.
    EXPECT_EQ(counted(output, PRIVATE_TAG, 2).size(), 6u);
    // The string includes the closing zero that was stored, so it is searched and not compared.
    EXPECT_THAT(counted(output, DATE_TIME_ORIGINAL), HasSubstr("2024:01:02 03:04:05"));
    EXPECT_EQ(counted(output, TIFFTAG_ICCPROFILE), "profile");
    EXPECT_EQ(counted(output, TIFFTAG_XMLPACKET), "<xmp>");
    EXPECT_EQ(text(output, TIFFTAG_MAKE), "maker");
    EXPECT_EQ(tag<uint16_t>(output, TIFFTAG_ORIENTATION), ORIENTATION_BOTRIGHT);
    EXPECT_EQ(tag<float>(output, TIFFTAG_XRESOLUTION), 200);
}

// What a job gives replaces the source's tags one by one: the maker changes, and the model, which
// the job does not name, stays.
TEST_F(tiffassemble_test, a_jobs_texts_and_xmp_replace_those_of_the_source)
{
    write_tagged(source);
    ASSERT_EQ(tiffassemble({.sources = {source},
                            .output = output,
                            .page = {.xmp = "<new xmp>", .texts = {{{TIFFTAG_MAKE, "new maker"}}}}}),
              0);
    EXPECT_EQ(text(output, TIFFTAG_MAKE), "new maker");
    EXPECT_EQ(text(output, TIFFTAG_MODEL), "model");
    EXPECT_EQ(counted(output, TIFFTAG_XMLPACKET), "<new xmp>");
    // Kept in the test above, where the job gives nothing; here it must not remain beside the new
    // description.
    EXPECT_EQ(counted(output, DATE_TIME_ORIGINAL), "");
}

TEST_F(tiffassemble_test, page_numbers_count_in_a_document_of_several_pages)
{
    auto page_number = [&](uint16_t page) {
        // 100 is a mark that stays in place when the page has no such tag.
        uint16_t numbers[2] = {100, 100};
        TIFFGetField(open_page(output, page).get(), TIFFTAG_PAGENUMBER, &numbers[0], &numbers[1]);
        return std::pair<int, int>(numbers[0], numbers[1]);
    };
    const std::string plain = folder / "plain.tif";
    write_tagged(source);
    write_tiff(plain, {});
    ASSERT_EQ(tiffassemble({.sources = {source}, .output = output}), 0);
    // A document of one page keeps the numbers of its source.
    EXPECT_EQ(page_number(0), std::pair(7, 9));
    ASSERT_EQ(tiffassemble({.sources = {source, plain, source}, .output = output}), 0);
    EXPECT_EQ(page_number(0), std::pair(0, 0));
    EXPECT_EQ(page_number(1), std::pair(100, 100)); // none
    // Only pages that had a number get a new one, and only they are counted: the third page
    // becomes 1, not 2. The total is written as 0.
    EXPECT_EQ(page_number(2), std::pair(1, 0));
}

// ---- jobs ----

TEST_F(tiffassemble_test, a_jobs_pages_are_found_counted_and_appended)
{
    // Parents come before their children, because create_directory makes one level only.
    for (const char *name : {"job", "job/images", "tmp", "tmp/recover"})
        std::filesystem::create_directory(folder / name);
    write_tiff(folder / "job/images/1", {});
    write_tiff(folder / "job/images/2", {});
    // Another width than the pages in job/images, so that the widths at the end tell which file
    // was taken.
    write_tiff(folder / "tmp/recover/2", {.width = 50});
    folder.file("tmp/recover/1", "damaged");

    const std::string status = folder / "status";
    // The output folder does not exist yet, nor does a file to append to; the job has to manage
    // without either.
    const tiffassemble_job job = {.sources = {"1", "2"},
                                  .output = folder / "new/folder/o.tif",
                                  .append = true,
                                  .capture_dir = folder / "job",
                                  .capture_dir_tmp = folder / "tmp",
                                  .status_file = status,
                                  .total = 2};
    ASSERT_EQ(tiffassemble(job), 0);
    // One line at the start and one at the end, checked before the second job runs.
    EXPECT_EQ(read_text(status), "pos=0 total=2\npos=2 total=2\n");
    ASSERT_EQ(tiffassemble(job), 0);
    std::vector<uint32_t> widths;
    // Ends at the first page that open_page cannot find.
    for (uint16_t page = 0; open_page(job.output, page); ++page)
        widths.push_back(tag<uint32_t>(job.output, TIFFTAG_IMAGEWIDTH, page));
    // Page 1 comes from job/images, 100 wide, since the copy in tmp/recover is damaged. Page 2
    // comes from tmp/recover, 50 wide, which goes before job/images when it is usable. The second
    // job appended the same two pages.
    EXPECT_THAT(widths, ElementsAre(100, 50, 100, 50));
}

TEST_F(tiffassemble_test, a_dark_image_is_subtracted)
{
    write_tiff(source, {});
    // An image minus itself is 0 everywhere, which shows as opaque black. Two pages make sure that
    // the dark image is still there for the second.
    ASSERT_EQ(tiffassemble({.sources = {source, source}, .output = output, .bias = source}), 0);
    for (uint16_t page : {0, 1})
        EXPECT_THAT(look_at(output, page), testing::Each(0xff000000u));

    const std::string tiles = folder / "tiles.tif", colours = folder / "colours.tif";
    write_tiff(tiles, {}, {.tiled = true});
    write_tiff(colours, {}, RGB);
    // A dark image that cannot be opened gives 5, one in tiles or in colours gives 7. If the dark
    // image is usable but the page does not match it, as in the last case, the page fails with 11.
    EXPECT_EQ(tiffassemble({.sources = {source}, .output = output, .bias = folder / "none"}), 5);
    EXPECT_EQ(tiffassemble({.sources = {source}, .output = output, .bias = tiles}), 7);
    EXPECT_EQ(tiffassemble({.sources = {source}, .output = output, .bias = colours}), 7);
    EXPECT_EQ(tiffassemble({.sources = {colours}, .output = output, .bias = source}), 11);
}

// ---- what goes wrong ----

TEST_F(tiffassemble_test, a_failure_leaves_the_old_file)
{
    const std::string good = folder / "good.tif", fax = folder / "fax.tif";
    write_tiff(good, {});
    write_tiff(fax, {}, FAX);
    write_jpeg(folder / "cut.jpg", {});
    // Keeps the first 900 bytes, so the file still begins like a JPEG file and ends too soon.
    std::filesystem::resize_file(folder / "cut.jpg", 900);
    // One white space ends the header, so after the "\r" four bytes are left where one pixel needs
    // three.
    folder.file("crlf.ppm", "P6\n1 1\n255\r\nabc");
    // 2 by 2 pixels of three bytes need 12, and there are 3.
    folder.file("short.ppm", "P6\n2 2\n255\nabc");
    folder.file("text", "no image");
    const struct {
        const char *source;
        int result;
    } cases[] = {{"none", 3}, {"cut.jpg", 3}, {"text", 3}, {"short.ppm", 3}, {"crlf.ppm", 2}};
    const std::string old = "no TIFF file";
    // No TIFF file on purpose: nothing can be appended to it, and any change is easy to see.
    folder.file("output.tif", old);
    for (const auto &row : cases) {
        SCOPED_TRACE(row.source);
        // The good page comes first, so the failure happens with part of the new document already
        // done.
        EXPECT_EQ(tiffassemble({.sources = {good, folder / row.source}, .output = output}), row.result);
        EXPECT_TRUE(read_text(output) == old);
        // The name under which the new file is made before it takes the place of the old one; it
        // must be cleared away as well.
        EXPECT_FALSE(std::filesystem::exists(folder / ".output.tif.tmp"));
    }
    EXPECT_EQ(tiffassemble({.sources = {good}, .output = output, .append = true}), 2);
    EXPECT_EQ(tiffassemble({.sources = {good}, .output = output, .directory_offset = 5}), 1);
    EXPECT_EQ(tiffassemble({.sources = {good}, .output = folder.path()}), 2);
    // JPEG cannot hold pixels of 1 bit, JBIG cannot hold 8 bits, and JBIG in tiles is refused even
    // for a fax page.
    const std::pair<std::string, tiff_page_settings> impossible[] = {
        {fax, {.compression = COMPRESSION_JPEG}},
        {good, {.compression = COMPRESSION_JBIG}},
        {fax, {.compression = COMPRESSION_JBIG, .tiled = true}},
    };
    for (const auto &[page, settings] : impossible)
        EXPECT_EQ(tiffassemble({.sources = {page}, .output = output, .page = settings}), 11);
    EXPECT_TRUE(read_text(output) == old);
}

// Damages one strip or tile in the middle of a job. The job must fail as a whole, or go through if
// read errors are to be ignored. This also holds for pages whose data could be copied without
// decoding it.
TEST_F(tiffassemble_test, a_page_that_cannot_be_decoded_is_no_success)
{
    const struct {
        const char *name;
        tiff_kind kind;
        tiff_page_settings page = {};
    } pages[] = {
        {"fax", FAX},
        {"fax, coded anew", FAX, {.compression = COMPRESSION_LZW}},
        {"JPEG", {.channels = 3, .photometric = PHOTOMETRIC_YCBCR, .compression = COMPRESSION_JPEG}},
        {"JPEG planes",
         {.channels = 3,
          .photometric = PHOTOMETRIC_RGB,
          .compression = COMPRESSION_JPEG,
          .planes = PLANARCONFIG_SEPARATE}},
        {"LZW", {.compression = COMPRESSION_LZW}},
        {"Deflate in tiles", {.compression = COMPRESSION_DEFLATE, .tiled = true}},
    };
    const std::string good = folder / "good.tif";
    for (const auto &row : pages) {
        SCOPED_TRACE(row.name);
        write_tiff(good, {}, row.kind);
        std::string data = read_text(good);
        const clv_tiff tiff = open_page(good);
        const uint64_t size = TIFFGetStrileByteCount(tiff.get(), 1);
        // Zeroes the second half of strip or tile 1. Of 101 bytes the last 51 go, from 50 on. The
        // length of the file stays the same, so the offsets in its directory remain right and only
        // the coded data is bad.
        data.replace(TIFFGetStrileOffset(tiff.get(), 1) + size / 2, size - size / 2, size - size / 2, '\0');
        folder.file("source.tif", data);

        // The damaged page stands between two good ones, so a good last page must not hide the
        // error.
        const std::vector<std::string> sources = {good, source, good};
        tiff_page_settings page = row.page;
        EXPECT_EQ(tiffassemble({.sources = sources, .output = output, .page = page}), 11);
        EXPECT_FALSE(std::filesystem::exists(output));
        page.ignore_read_errors = true;
        EXPECT_EQ(tiffassemble({.sources = sources, .output = output, .page = page}), 0);
        // The next row expects that no output exists after its failure.
        std::filesystem::remove(output);
    }
}

// Whatever a header says, the end is a page or an error.
TEST_F(tiffassemble_test, damaged_files_do_no_harm)
{
    const std::function<void(const std::string &)> files[] = {
        [](const std::string &path) { write_tiff(path, {}, FAX); },
        [](const std::string &path) { write_tiff(path, {}, TILES); },
        [](const std::string &path) { write_tiff(path, {}, PLANES); },
        [](const std::string &path) { write_jpeg(path, {}); },
        [](const std::string &path) { write_jpeg(path, {}, {.progressive = true}); },
        [](const std::string &path) { write_png(path, {}); },
        [](const std::string &path) { write_bmp(path, {}, {.bits = 4}); },
        [](const std::string &path) { write_pnm(path, {}, "P6"); },
        write_fax_pdf,
        write_raw_pdf,
    };
    // A fixed seed gives the same damage in every run, so a failure can be repeated.
    std::mt19937 random(1);
    for (const auto &write : files) {
        write(source);
        const std::string whole = read_text(source);
        for (int i = 0; i < 25; ++i) {
            std::string damaged = whole;
            // Headers stand at the start; a TIFF file's tags at its end.
            const size_t place = random() % std::min<size_t>(damaged.size(), 300);
            // Odd rounds count `place` from the start of the file, even rounds from its end, at
            // most 300 bytes in.
            damaged[i % 2 ? place : damaged.size() - 1 - place] = static_cast<char>(random());
            folder.file("source.tif", damaged);
            // The result is not checked, since some changes do no damage to the picture; it is
            // enough that the call returns. Every fourth round asks for tiles, which also sends
            // the damaged page through the code that lays it out anew.
            tiffassemble({.sources = {source}, .output = output, .page = {.tiled = i % 4 == 0}});
        }
    }
}

} // namespace
