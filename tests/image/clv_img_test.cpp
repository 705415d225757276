/*
 * Checks the image code on data small enough to work out by hand: file formats, row sizes,
 * conversion of rows, copying, scaling, and PNM and BMP files. Pictures come from a function of x
 * and y, and a target is filled with 99, so that pixels nobody wrote can be seen. Files are put
 * together as strings of bytes in a temporary folder and compared byte by byte after a change.
 */
#include "image/clv_img.h"

#include "image/clv_bitblt.h"
#include "image/img_bmp.h"
#include "image/img_pnm.h"
#include "temp_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <numeric>

using testing::ElementsAre;

namespace
{

using namespace std::string_literals;

TEST(clv_get_img_format, knows_a_file_by_its_first_bytes)
{
    // The suffix s keeps zero bytes, at which a plain literal would end: "MM\0*"s has four
    // characters. "Exif" is a literal of its own because its E would otherwise be read as a digit
    // of \x10.
    const struct {
        std::string begin;
        img_type type;
        const char *extension;
    } cases[] = {
        {"P4 8 8 ", IMG_TYPE_PNM_P4, "pbm"},
        {"P5 640 480 255 ", IMG_TYPE_PNM_P5, "pgm"},
        {"P6", IMG_TYPE_PNM_P6, "ppm"},
        {"P1 1 1 1", IMG_TYPE_PNM_P1, "pbm"},
        {"PT", IMG_TYPE_PNM_TEST, "clv"},
        {"PK\3\4........", IMG_TYPE_ZIP, "kvn.zip"},
        {"II*\0"s, IMG_TYPE_TIFF, "tif"},
        {"II+\0"s, IMG_TYPE_TIFF64, "tif"},
        {"MM\0*"s, IMG_TYPE_TIFF, "tif"},
        {"BM......", IMG_TYPE_BMP, "bmp"},
        {"%PDF-1.7\n%", IMG_TYPE_PDF, "pdf"},
        {"\x89PNG\r\n\x1a\n", IMG_TYPE_PNG, "png"},
        {"\xff\xd8\xff\xe0\0\x10JFIF\0"s, IMG_TYPE_JFIF, "jpg"},
        {"\xff\xd8\xff\xe1\0\x10"
         "Exif\0"s,
         IMG_TYPE_JPEG, "jpg"},
        {"\0\0\0\x0cjP  \r\n"s, IMG_TYPE_JP2, "jp2"},
        {"once upon a time", IMG_TYPE_NONE, "unknown"},
        {"P", IMG_TYPE_NONE, "unknown"},
        {"", IMG_TYPE_NONE, "unknown"},
    };
    for (const auto &row : cases) {
        EXPECT_EQ(clv_get_img_format(row.begin), row.type) << row.begin;
        EXPECT_STREQ(clv_get_img_ext(row.type), row.extension);
    }
    // A missing file gives -1 as its format, so the extension has to be defined for that, too.
    EXPECT_STREQ(clv_get_img_ext(-1), "unknown");
    EXPECT_STREQ(clv_get_img_ext(19), "unknown");
    EXPECT_EQ(clv_read_img_format("/missing"), -1);
}

TEST(clv_img, rows_are_padded)
{
    // 1001 bits need 126 bytes, and the next multiple of 4 is 128. In the same way, 101 pixels of
    // 3 bytes take 303, padded to 304. A depth of 7 bits is not supported and gives 0. The last
    // case, 65538 padded to 65540, no longer fits into 16 bits.
    EXPECT_EQ(clv_img_calc_line_size(1001, 1, 4), 128u);
    EXPECT_EQ(clv_img_calc_line_size(101, 24, 4), 304u);
    EXPECT_EQ(clv_img_calc_line_size(101, 24, 3), 303u);
    EXPECT_EQ(clv_img_calc_line_size(3, 16, 2), 6u);
    EXPECT_EQ(clv_img_calc_line_size(3, 32, 8), 16u);
    EXPECT_EQ(clv_img_calc_line_size(3, 7, 4), 0u);
    EXPECT_EQ(clv_bmp_calc_line_size(21846, 24), 65540u);
}

TEST(clv_img, refuses_impossible_sizes)
{
    EXPECT_TRUE(clv_img_new(1, 1, CLV_IMG_RGB));
    EXPECT_FALSE(clv_img_new(0, 1, CLV_IMG_RGB));
    // The product, 2.5 * 10^17 bytes, is far beyond 32 bits. The call must give null and not a
    // picture of a size cut short.
    EXPECT_FALSE(clv_img_new(500'000'000, 500'000'000, CLV_IMG_GRAY));
    EXPECT_FALSE(clv_img_new(int64_t{1} << 40, 1, CLV_IMG_GRAY));
}

TEST(clv_img, mirrors_and_converts_rows)
{
    // The highest bit is the leftmost pixel. Pixels 0 and 2 of nine are set and move to 8 and 6,
    // so the second byte is needed, too.
    uint8_t bits[] = {0b10100000, 0b00000000}; // nine pixels
    MiscMirrorLine(bits, 9, 1);
    EXPECT_THAT(bits, ElementsAre(0b00000010, 0b10000000));
    uint8_t bytes[] = {1, 2, 3};
    MiscMirrorLine(bytes, 3, 8);
    EXPECT_THAT(bytes, ElementsAre(3, 2, 1));

    uint8_t gray[10];
    // Works on the mirrored bits: a set bit becomes 7, a clear one 9. Only pixels 6 and 8 of the
    // ten are set.
    clv_img_bit_to_gray(bits, gray, 7, 9, 10);
    EXPECT_THAT(gray, ElementsAre(9, 9, 9, 9, 9, 9, 7, 9, 7, 9));
    // The plain mean of 200, 100 and 50 would be 116. The expected 124 shows that the colours have
    // different weights, while white stays 255.
    const uint8_t rgb[] = {255, 255, 255, 200, 100, 50};
    clv_img_row_rgb_to_gray(rgb, gray, 2);
    EXPECT_EQ(gray[0], 255);
    EXPECT_EQ(gray[1], 124);
}

// A grey picture with these pixels.
std::shared_ptr<clv_img> picture(int width, int height, const std::function<int(int x, int y)> &pixel)
{
    auto image = clv_img_new(width, height, CLV_IMG_GRAY);
    // Goes through row(y) for each line, as rows can be longer in memory than their pixels.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            image->row(y)[x] = static_cast<uint8_t>(pixel(x, y));
    return image;
}
std::vector<int> row(const clv_img &image, int y) { return {image.row(y), image.row(y) + image.width}; }

using scaler = void (*)(const clv_bitmap_area &, const clv_bitmap_area &);
std::shared_ptr<clv_img> scaled(scaler scale, clv_img &source, int width, int height)
{
    // The 99 shows which pixels the scaler has left out.
    auto result = picture(width, height, [](int, int) { return 99; });
    scale(clv_img_area(source), clv_img_area(*result));
    return result;
}

TEST(clv_bitblt, copies_only_the_rectangle)
{
    // A value tells its place: 12 is row 1, column 2, where the copied rectangle begins.
    auto from = picture(4, 4, [](int x, int y) { return 10 * y + x; });
    auto to = picture(4, 4, [](int, int) { return 99; });
    clv_bitblt_08(clv_img_area(*from, 2, 1, 2, 2), clv_img_area(*to, 0, 2, 2, 2));
    EXPECT_THAT(row(*to, 1), ElementsAre(99, 99, 99, 99));
    EXPECT_THAT(row(*to, 2), ElementsAre(12, 13, 99, 99));
    EXPECT_THAT(row(*to, 3), ElementsAre(22, 23, 99, 99));
}

TEST(clv_stretch_blt, blends_neighbours)
{
    // Column x of the result is taken from x * (2 - 1) / 4 in the source. A quarter of 255 is
    // 63.75, cut to 63.
    auto source = picture(2, 2, [](int x, int) { return 255 * x; });
    auto twice = scaled(clv_stretch_blt_8_bi_lin, *source, 4, 4);
    for (int y = 0; y < 4; ++y)
        EXPECT_THAT(row(*twice, y), ElementsAre(0, 63, 127, 191));
    // Row 2 lies at 2 * (3 - 1) / 3 = 1.33, which is just under 40 after rounding down. The source
    // has one column, so there is no right neighbour to blend with.
    auto line = picture(1, 3, [](int, int y) { return 30 * y; });
    auto wider = scaled(clv_stretch_blt_8_bi_lin, *line, 2, 3);
    EXPECT_THAT(row(*wider, 2), ElementsAre(39, 39));
}

TEST(clv_stretch_blt, averages_what_a_pixel_covers)
{
    // A pixel of the result covers 3 by 3. One column in three has 90 more, on average 30. Rows 0
    // to 2 add 1, which makes 31, and rows 9 to 11 add 10, which makes 40.
    auto source = picture(12, 12, [](int x, int y) { return (x % 3 == 1) * 90 + y; });
    auto third = scaled(clv_stretch_blt_8_convolut, *source, 4, 4);
    EXPECT_THAT(row(*third, 0), ElementsAre(31, 31, 31, 31));
    EXPECT_THAT(row(*third, 3), ElementsAre(40, 40, 40, 40));
    // No hairline is lost and no pixel of the destination left out, whatever the ratio.
    auto lines = picture(1560, 2, [](int x, int) { return x % 17 == 5 ? 0 : 255; });
    // 390 and 780 divide 1560 evenly. Their neighbours, and 1 and 1559 at the ends, do not fit or
    // are extreme.
    for (int width : {1, 389, 390, 400, 520, 777, 780, 1559}) {
        auto all = scaled(clv_stretch_blt_8_convolut, *lines, width, 1);
        EXPECT_NE(all->row(0)[width - 1], 99);
        // Visits the black columns 5, 22, 39 and so on. At width 390, column 22 falls into pixel
        // 5, which must be darker than white.
        for (int x = 5; x < 1560; x += 17)
            EXPECT_LT(all->row(0)[x * width / 1560], 255) << width;
    }
}

TEST(clv_pnm, reads_headers_with_comments)
{
    temp_folder folder;
    const std::string path = folder.file("p6", "P6\n# made by\r\n 640 480\n255\nx");
    std::unique_ptr<FILE, int (*)(FILE *)> file(fopen(path.c_str(), "rb"), fclose);
    clv_pnm_header header;
    ASSERT_EQ(clv_pnm_get_header(file.get(), header), CLV_PNM_OK);
    EXPECT_EQ(header.format, IMG_TYPE_PNM_P6);
    EXPECT_EQ(header.width, 640);
    EXPECT_EQ(header.height, 480);
    EXPECT_EQ(header.maximum, 255);
    // Exactly one white space ends the header, so the next byte read is the first of the pixels.
    EXPECT_EQ(getc(file.get()), 'x');
}

// A BMP file of 8 bits with these counts of colours and, when wanted, a palette of 256 reds.
std::string bmp_file(uint32_t used, uint32_t important, bool palette)
{
    clv_bmp_header header;
    header.width = 4;
    header.height = 2;
    header.bits = 8;
    header.colors_used = used;
    header.colors_important = important;
    // The headers take 54 bytes, and 256 colours of 4 bytes another 1024.
    header.data_offset = palette ? 54 + 1024 : 54;
    std::string bytes = clv_bmp_gen_header(header);
    // The bytes of a colour are blue, green, red and a zero, so green is 0 throughout.
    for (int i = 0; palette && i < 256; ++i)
        bytes += {'\0', '\0', static_cast<char>(i), '\0'};
    return bytes + "BOT.TOP.";
}

TEST(clv_bmp, finds_palette_and_rows)
{
    temp_folder folder;
    const struct {
        uint32_t used, important;
        bool palette;
        size_t colors;
        int green; // of colour 16: 0 in the file's palette, 16 in levels of grey
    } cases[] = {
        {0, 0, true, 256, 0},   {0, 16, true, 256, 16},        {20, 0, true, 20, 0},
        {0, 0, false, 256, 16}, {4000000000, 0, true, 256, 0},
    };
    // A count of 0 means all 256, and one that is far too large is cut to 256. Levels of grey
    // replace the palette when the file has none, and also when it names 16 important colours.
    for (const auto &c : cases) {
        auto bmp = clv_bmp_open_file(folder.file("bmp", bmp_file(c.used, c.important, c.palette)).c_str(),
                                     CLV_BMP_CHECK);
        ASSERT_TRUE(bmp);
        ASSERT_EQ(bmp->palette.size(), c.colors);
        EXPECT_EQ(bmp->palette[16].green, c.green);
        char line[5] = "";
        EXPECT_TRUE(clv_bmp_read_line(*bmp, reinterpret_cast<uint8_t *>(line), 0));
        EXPECT_STREQ(line, "TOP.");
        EXPECT_FALSE(clv_bmp_read_line(*bmp, reinterpret_cast<uint8_t *>(line), 2));
    }
}

TEST(clv_bmp, changes_a_header_in_place)
{
    temp_folder folder;
    std::string bytes = bmp_file(0, 0, true);
    bytes[22] = '\xfe'; // height -2: the top row comes first
    bytes.replace(23, 3, "\xff\xff\xff");
    const std::string path = folder.file("bmp", bytes);
    auto bmp = clv_bmp_open_file(path.c_str(), CLV_BMP_UPDATE);
    ASSERT_TRUE(bmp);
    EXPECT_EQ(bmp->height, 2);
    bmp->file_size = 0x1234;
    EXPECT_TRUE(clv_bmp_write_header(*bmp));
    EXPECT_TRUE(clv_bmp_write_line(*bmp, reinterpret_cast<const uint8_t *>("NEW!"), 1));
    EXPECT_TRUE(clv_bmp_close_file(std::move(bmp)));
    bytes.replace(2, 2, "\x34\x12");
    bytes.replace(bytes.size() - 4, 4, "NEW!");
    // The rest must be as before, including the negative height, although the open file gave it as
    // 2.
    EXPECT_EQ(read_text(path), bytes);

    // Without the "BM" at its start, a file is refused when checked but accepted for plain
    // reading.
    EXPECT_FALSE(clv_bmp_open_file(folder.file("other", "XX" + bytes.substr(2)).c_str(), CLV_BMP_CHECK));
    EXPECT_TRUE(clv_bmp_open_file(folder.file("other", "XX" + bytes.substr(2)).c_str(), CLV_BMP_READ));
}

} // namespace
