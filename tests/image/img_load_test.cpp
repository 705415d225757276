/*
 * Tests the image loader and the conversion from TIFF to JPEG against a computed page. A table
 * pairs each kind of file with a function that writes it and with what must come back; three tests
 * walk it to read the files whole, scaled down and damaged. The others make special files for
 * orientation, transparency, colour profiles, long sides, error codes, progress and stopping.
 * Files are written into a temporary folder, loaded again and compared with the page's formulas or
 * with a second loading. The tests share only constants, so their order does not matter.
 */
#include "image/clv_img_check.h"
#include "image/clv_img_load.h"
#include "image/clv_tiff.h"
#include "image/img_raster.h"
#include "img_files.h"
#include "temp_folder.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <lcms2.h>
#include <random>

namespace
{

const test_page PAGE;

// write makes the file at a given path; the rest is what the header check and the loader must
// report. levels tells how coarse the samples are, so that difference() can round the page alike,
// and lossy is the mean error a sample may have, almost none unless a row says otherwise.
struct file_case {
    const char *name;
    std::function<void(const std::string &path)> write;
    int format;
    int bits; // a pixel in the file
    clv_img_pixel type;
    int levels = 256;    // that a sample of the file can have
    double lossy = 0.01; // the mean difference that is near enough
};

// The options are copied into the returned function, which may be called much later. A profile
// among them is only a view, though, so its string must outlive the function.
auto jpeg(jpeg_kind kind)
{
    return [=](const std::string &path) { write_jpeg(path, PAGE, kind); };
}
auto tiff(tiff_kind kind)
{
    return [=](const std::string &path) { write_tiff(path, PAGE, kind); };
}
auto png(png_kind kind)
{
    return [=](const std::string &path) { write_png(path, PAGE, kind); };
}
auto bmp(bmp_kind kind)
{
    return [=](const std::string &path) { write_bmp(path, PAGE, kind); };
}
auto pnm(const char *magic, int maximum = 255)
{
    return [=](const std::string &path) { write_pnm(path, PAGE, magic, maximum); };
}

// P5 with a maximum of 15 still has a byte a pixel, so 8 bits are expected. It is compared at 256
// levels, since its writer scales by 15 / 255 and difference() would by 16 / 256, making 5 and 6
// of 100. Read back, 5 is 85, which is 15 off, hence the wide limit.
const file_case FILES[] = {
    {"jpeg colour", jpeg({}), IMG_TYPE_JFIF, 24, CLV_IMG_RGB, 256, 4},
    {"jpeg grey", jpeg({.channels = 1}), IMG_TYPE_JFIF, 8, CLV_IMG_GRAY, 256, 2},
    {"jpeg progressive", jpeg({.progressive = true}), IMG_TYPE_JFIF, 24, CLV_IMG_RGB, 256, 4},
    {"jpeg cmyk", jpeg({.channels = 4}), IMG_TYPE_JFIF, 32, CLV_IMG_RGB, 256, 4},
    {"jpeg per centimetre", jpeg({.density_unit = 2, .density = 79}), IMG_TYPE_JFIF, 24, CLV_IMG_RGB, 256, 4},

    {"tiff 1 black", tiff({.bits = 1}), IMG_TYPE_TIFF, 1, CLV_IMG_GRAY, 2},
    {"tiff 1 white", tiff({.bits = 1, .photometric = PHOTOMETRIC_MINISWHITE}), IMG_TYPE_TIFF, 1, CLV_IMG_GRAY,
     2},
    {"tiff group 4",
     tiff({.bits = 1, .photometric = PHOTOMETRIC_MINISWHITE, .compression = COMPRESSION_CCITTFAX4}),
     IMG_TYPE_TIFF, 1, CLV_IMG_GRAY, 2},
    {"tiff 1 tiled", tiff({.bits = 1, .tiled = true}), IMG_TYPE_TIFF, 1, CLV_IMG_GRAY, 2},
    {"tiff 2", tiff({.bits = 2}), IMG_TYPE_TIFF, 2, CLV_IMG_GRAY, 4},
    {"tiff 4 white", tiff({.bits = 4, .photometric = PHOTOMETRIC_MINISWHITE}), IMG_TYPE_TIFF, 4, CLV_IMG_GRAY,
     16},
    {"tiff 8 lzw", tiff({.compression = COMPRESSION_LZW}), IMG_TYPE_TIFF, 8, CLV_IMG_GRAY},
    {"tiff 8 white", tiff({.photometric = PHOTOMETRIC_MINISWHITE}), IMG_TYPE_TIFF, 8, CLV_IMG_GRAY},
    {"tiff 8 tiled", tiff({.tiled = true}), IMG_TYPE_TIFF, 8, CLV_IMG_GRAY},
    {"tiff 16", tiff({.bits = 16}), IMG_TYPE_TIFF, 16, CLV_IMG_GRAY},
    {"tiff 16 big-endian", tiff({.bits = 16, .mode = "wb"}), IMG_TYPE_TIFF, 16, CLV_IMG_GRAY},
    {"tiff 24", tiff({.channels = 3, .photometric = PHOTOMETRIC_RGB}), IMG_TYPE_TIFF, 24, CLV_IMG_RGB},
    {"tiff 24 big", tiff({.channels = 3, .photometric = PHOTOMETRIC_RGB, .mode = "w8"}), IMG_TYPE_TIFF64, 24,
     CLV_IMG_RGB},
    {"tiff 24 tiled", tiff({.channels = 3, .photometric = PHOTOMETRIC_RGB, .tiled = true}), IMG_TYPE_TIFF, 24,
     CLV_IMG_RGB},
    {"tiff 24 planes", tiff({.channels = 3, .photometric = PHOTOMETRIC_RGB, .planes = PLANARCONFIG_SEPARATE}),
     IMG_TYPE_TIFF, 24, CLV_IMG_RGB},
    {"tiff 24 jpeg", tiff({.channels = 3, .photometric = PHOTOMETRIC_YCBCR, .compression = COMPRESSION_JPEG}),
     IMG_TYPE_TIFF, 24, CLV_IMG_RGB, 256, 8},
    {"tiff 32 alpha", tiff({.channels = 4, .photometric = PHOTOMETRIC_RGB}), IMG_TYPE_TIFF, 32, CLV_IMG_RGB},
    {"tiff 32 cmyk", tiff({.channels = 4, .photometric = PHOTOMETRIC_SEPARATED}), IMG_TYPE_TIFF, 32,
     CLV_IMG_RGB},
    {"tiff 32 cmyk planes",
     tiff({.channels = 4, .photometric = PHOTOMETRIC_SEPARATED, .planes = PLANARCONFIG_SEPARATE}),
     IMG_TYPE_TIFF, 32, CLV_IMG_RGB},
    {"tiff 64 cmyk tiles",
     tiff({.channels = 4, .bits = 16, .photometric = PHOTOMETRIC_SEPARATED, .tiled = true}), IMG_TYPE_TIFF,
     64, CLV_IMG_RGB},
    {"tiff 48", tiff({.channels = 3, .bits = 16, .photometric = PHOTOMETRIC_RGB}), IMG_TYPE_TIFF, 48,
     CLV_IMG_RGB},

    {"png 1", png({PNG_COLOR_TYPE_GRAY, 1}), IMG_TYPE_PNG, 1, CLV_IMG_GRAY, 2},
    {"png 4", png({PNG_COLOR_TYPE_GRAY, 4}), IMG_TYPE_PNG, 4, CLV_IMG_GRAY, 16},
    {"png 8", png({PNG_COLOR_TYPE_GRAY, 8}), IMG_TYPE_PNG, 8, CLV_IMG_GRAY},
    {"png 16", png({PNG_COLOR_TYPE_GRAY, 16}), IMG_TYPE_PNG, 16, CLV_IMG_GRAY},
    {"png 24", png({}), IMG_TYPE_PNG, 24, CLV_IMG_RGB},
    {"png 24 interlaced", png({.interlaced = true}), IMG_TYPE_PNG, 24, CLV_IMG_RGB},
    {"png 32 alpha", png({PNG_COLOR_TYPE_RGB_ALPHA, 8}), IMG_TYPE_PNG, 32, CLV_IMG_RGB},
    {"png palette 1", png({PNG_COLOR_TYPE_PALETTE, 1}), IMG_TYPE_PNG, 1, CLV_IMG_GRAY, 2},
    {"png palette 1 white", png({PNG_COLOR_TYPE_PALETTE, 1, false, true}), IMG_TYPE_PNG, 1, CLV_IMG_GRAY, 2},
    {"png palette 8", png({PNG_COLOR_TYPE_PALETTE, 8}), IMG_TYPE_PNG, 8, CLV_IMG_GRAY},

    {"bmp 1", bmp({.bits = 1}), IMG_TYPE_BMP, 1, CLV_IMG_GRAY, 2},
    {"bmp 1 white", bmp({.bits = 1, .white_first = true}), IMG_TYPE_BMP, 1, CLV_IMG_GRAY, 2},
    {"bmp 4", bmp({.bits = 4}), IMG_TYPE_BMP, 4, CLV_IMG_GRAY, 16},
    {"bmp 8", bmp({.bits = 8}), IMG_TYPE_BMP, 8, CLV_IMG_GRAY},
    {"bmp 24", bmp({}), IMG_TYPE_BMP, 24, CLV_IMG_RGB},
    {"bmp 24 top down", bmp({.top_down = true}), IMG_TYPE_BMP, 24, CLV_IMG_RGB},
    {"bmp 32", bmp({.bits = 32}), IMG_TYPE_BMP, 32, CLV_IMG_RGB},

    {"pnm P1", pnm("P1"), IMG_TYPE_PNM_P1, 1, CLV_IMG_GRAY, 2},
    {"pnm P2", pnm("P2"), IMG_TYPE_PNM_P2, 8, CLV_IMG_GRAY},
    {"pnm P3", pnm("P3"), IMG_TYPE_PNM_P3, 24, CLV_IMG_RGB},
    {"pnm P4", pnm("P4"), IMG_TYPE_PNM_P4, 1, CLV_IMG_GRAY, 2},
    {"pnm P5", pnm("P5"), IMG_TYPE_PNM_P5, 8, CLV_IMG_GRAY},
    {"pnm P5 of 10 bits", pnm("P5", 1023), IMG_TYPE_PNM_P5, 16, CLV_IMG_GRAY, 256, 1},
    {"pnm P5 of 4 bits", pnm("P5", 15), IMG_TYPE_PNM_P5, 8, CLV_IMG_GRAY, 256, 9},
    {"pnm P6", pnm("P6"), IMG_TYPE_PNM_P6, 24, CLV_IMG_RGB},
    {"pnm P6 of 16 bits", pnm("P6", 65535), IMG_TYPE_PNM_P6, 48, CLV_IMG_RGB},
    {"pnm PT", pnm("PT"), IMG_TYPE_PNM_TEST, 8, CLV_IMG_GRAY},
};

// How far the picture is from the page, on average; the sizes may differ.
double difference(const clv_img &image, int levels = 256)
{
    const int channels = image.bytes_per_pixel();
    double sum = 0;
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width * channels; ++x) {
            // Looks up the page at the middle of the pixel, so the sizes need not agree. With 28
            // columns for 100 the first one lies at 1 and the last at 55 * 100 / 56 = 98; at equal
            // sizes this is x itself.
            const int px = (2 * (x / channels) + 1) * PAGE.width / (2 * image.width);
            const int py = (2 * y + 1) * PAGE.height / (2 * image.height);
            // Rounds the page as a file with few levels does: with 16 of them 100 becomes step 6
            // and then 102, with 256 it stays 100.
            const int step = PAGE.sample(px, py, x % channels, channels) * levels / 256;
            sum += std::abs(image.row(y)[x] - step * 255 / (levels - 1));
        }
    return sum / image.width / image.height / channels;
}

TEST(clv_load_image, reads_every_kind_of_file)
{
    temp_folder folder;
    for (const file_case &file : FILES) {
        SCOPED_TRACE(file.name);
        const std::string path = folder / "page";
        file.write(path);

        const clv_img_header header = clv_img_check_get_wh(path.c_str());
        EXPECT_EQ(header.format, file.format);
        EXPECT_EQ(header.width, PAGE.width);
        EXPECT_EQ(header.height, PAGE.height);
        EXPECT_EQ(header.bits, file.bits);

        const clv_img_load_result result = clv_load_image(path.c_str());
        EXPECT_TRUE(result.image) << result.error;
        if (!result.image)
            continue;
        const clv_img &image = *result.image;
        EXPECT_EQ(image.format, file.format);
        EXPECT_EQ(image.pixel_type, file.type);
        ASSERT_EQ(image.width, PAGE.width);
        ASSERT_EQ(image.height, PAGE.height);
        EXPECT_LE(difference(image, file.levels), file.lossy);
        // PNM files carry no resolution, and 300 is expected for them; PNG shares the first letter
        // and has to be taken out. For the JPEG in centimetres 79 * 2.54 = 200.66 must be rounded
        // to 201.
        const bool pnm = clv_get_img_ext(file.format)[0] == 'p' && file.format != IMG_TYPE_PNG;
        EXPECT_EQ(image.x_resolution, pnm || file.format == IMG_TYPE_PNM_TEST           ? 300
                                      : file.name == std::string("jpeg per centimetre") ? 201
                                                                                        : 200);
        remove(path.c_str());
    }
}

// Row 0 and column 0 of the file lie at these sides of the picture.
TEST(clv_load_image, pictures_are_upright_however_they_lie_in_the_file)
{
    const temp_folder folder;
    const std::string file = folder / "page", plain = folder / "plain";
    write_jpeg(plain, PAGE, {.channels = 1});
    // The reference is the same page in a JPEG without the note. The coded picture is the same, so
    // pixels can be compared exactly in spite of the loss.
    const auto stored = clv_load_image(plain.c_str()).image;
    const std::pair<char, char> sides[] = {{'t', 'l'}, {'t', 'r'}, {'b', 'r'}, {'b', 'l'},
                                           {'l', 't'}, {'r', 't'}, {'r', 'b'}, {'l', 'b'}};
    for (int orientation = 1; orientation <= 8; ++orientation) {
        SCOPED_TRACE(orientation);
        const auto [row_0, column_0] = sides[orientation - 1];
        const bool on_side = row_0 == 'l' || row_0 == 'r';
        write_jpeg(file, PAGE, {.channels = 1, .orientation = orientation});
        const clv_img_header header = clv_img_check_get_wh(file.c_str());
        EXPECT_EQ(header.width, on_side ? PAGE.height : PAGE.width);
        // The box applies to the upright picture: 60 x 100 fits into it as 18 x 30, and 100 x 60
        // as 30 x 18.
        const auto small = clv_load_image(file.c_str(), {.fit_width = 30, .fit_height = 30}).image;
        EXPECT_EQ(small->width, on_side ? 18 : 30);
        const auto image = clv_load_image(file.c_str()).image;
        const img_raster_ptr raster = img_raster_read(file);
        ASSERT_TRUE(image && raster);
        ASSERT_EQ(image->width, header.width);
        ASSERT_EQ(raster->width, header.width);
        for (int row = 0; row < PAGE.height; ++row)
            for (int column = 0; column < PAGE.width; ++column) {
                // down counts from the side where row 0 lies, along from that of column 0. With
                // orientation 6, right and top, the first stored pixel has down = 59 and along =
                // 0. The picture lies on its side, so these are x and y: its upper right corner.
                const int down = row_0 == 't' || row_0 == 'l' ? row : PAGE.height - 1 - row,
                          along = column_0 == 't' || column_0 == 'l' ? column : PAGE.width - 1 - column;
                const int x = on_side ? down : along, y = on_side ? along : down;
                ASSERT_EQ(image->row(y)[x], stored->row(row)[column]) << row << ' ' << column;
                ASSERT_EQ(raster->row(y)[x], stored->row(row)[column]) << row << ' ' << column;
            }
    }
}

TEST(clv_load_image, transparent_pixels_lie_on_white_paper)
{
    const temp_folder folder;
    const std::string path = folder / "page";
    for (int bits : {8, 16}) {
        write_png(path, {.alpha = 51}, {.color_type = PNG_COLOR_TYPE_RGB_ALPHA, .bits = bits});
        const auto image = clv_load_image(path.c_str()).image;
        ASSERT_TRUE(image);
        // The page is black here. Its opacity is 51 / 255 = 0.2, so white shows through with 255 *
        // 0.8 = 204; in 16 bits both bytes are 51, which is the same fraction. Without regard to
        // alpha it would be 0.
        EXPECT_NEAR(image->row(59)[0], 204, 1) << bits; // a fifth of black
    }
}

// Of inks in other colours than the usual: the first one takes away the blue, the second the red, the third
// the green.
std::string strange_inks()
{
    using handle = std::unique_ptr<void, cmsBool (*)(cmsHPROFILE)>;
    const handle inks(cmsCreateProfilePlaceholder(nullptr), cmsCloseProfile),
        light(cmsCreate_sRGBProfile(), cmsCloseProfile), lab(cmsCreateLab4Profile(nullptr), cmsCloseProfile);
    // Profiles of version 2 keep Lab in an older 16-bit encoding. The table below takes these
    // numbers as they are, so this format has to go with the version set there.
    const std::unique_ptr<void, void (*)(void *)> look(cmsCreateTransform(light.get(), TYPE_RGB_8, lab.get(),
                                                                          TYPE_LabV2_16,
                                                                          INTENT_RELATIVE_COLORIMETRIC, 0),
                                                       cmsDeleteTransform);
    // Two grid points for each of four inks make 16 corners with three Lab values each; colours
    // between them are interpolated.
    std::vector<uint16_t> looks(16 * 3);
    for (size_t i = 0; i < 16; ++i) { // with or without each ink, the first one in the highest place
        // The fourth ink, bit 0, is black and takes away all three colours, so it is part of each
        // test. For i = 8, the first ink alone, red and green stay and blue goes, which is yellow.
        const auto paper = [i](unsigned ink) { return static_cast<uint8_t>(i & (ink | 1) ? 0 : 255); };
        const uint8_t rgb[] = {paper(4), paper(2), paper(8)};
        cmsDoTransform(look.get(), rgb, &looks[i * 3], 1);
    }
    const std::unique_ptr<cmsPipeline, void (*)(cmsPipeline *)> table(cmsPipelineAlloc(nullptr, 4, 3),
                                                                      cmsPipelineFree);
    cmsPipelineInsertStage(table.get(), cmsAT_BEGIN, cmsStageAllocCLut16bit(nullptr, 2, 4, 3, looks.data()));
    // Has to be set before the tag is written, because the library chooses the form of the table
    // by the version.
    cmsSetProfileVersion(inks.get(), 2.4);
    cmsSetDeviceClass(inks.get(), cmsSigOutputClass);
    cmsSetColorSpace(inks.get(), cmsSigCmykData);
    cmsSetPCS(inks.get(), cmsSigLabData);
    cmsWriteTag(inks.get(), cmsSigAToB0Tag, table.get());
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(inks.get(), nullptr, &size);
    std::string profile(size, '\0');
    EXPECT_TRUE(cmsSaveProfileToMem(inks.get(), profile.data(), &size) && size > 0);
    return profile;
}

TEST(clv_load_image, printing_inks_look_as_their_own_profile_says)
{
    const temp_folder folder;
    const std::string profile = strange_inks(), path = folder / "page";
    const std::function<void(const std::string &)> files[] = {
        jpeg({.channels = 4, .profile = profile}),
        tiff({.channels = 4, .photometric = PHOTOMETRIC_SEPARATED, .profile = profile}),
        tiff({.channels = 4, .bits = 16, .photometric = PHOTOMETRIC_SEPARATED, .profile = profile})};
    for (const auto &write : files) {
        write(path);
        const auto image = clv_load_image(path.c_str()).image;
        ASSERT_TRUE(image);
        // The page is 253, 101, 0 here, so the inks are 2, 154, 255 and no black. Usual inks make
        // that red. With these the third takes away all the green and the second much of the red,
        // while blue stays nearly full.
        const uint8_t *corner = image->row(0) + size_t{3} * (PAGE.width - 1); // elsewhere it is red
        EXPECT_LT(corner[0], 190);
        EXPECT_LT(corner[1], 60);
        EXPECT_GT(corner[2], 200);
    }
}

TEST(clv_load_image, colours_look_as_their_own_profile_says)
{
    const temp_folder folder;
    const std::string path = folder / "picture", profile = swapping_profile();
    const std::function<void(std::string_view)> writers[] = {
        [&](std::string_view own) { // its writer refuses others
            write_png(path, PAGE, {.profile = own == profile ? own : ""});
        },
        [&](std::string_view own) { write_jpeg(path, PAGE, {.profile = own}); },
        [&](std::string_view own) {
            write_tiff(path, PAGE, {.channels = 3, .photometric = PHOTOMETRIC_RGB, .profile = own});
        },
        [&](std::string_view own) {
            write_tiff(path, PAGE, {.photometric = PHOTOMETRIC_PALETTE, .profile = own});
        }};
    for (const auto &write : writers) {
        write("");
        const auto plain = clv_load_image(path.c_str()).image;
        write("damaged");
        const auto damaged = clv_load_image(path.c_str()).image;
        write(profile);
        const auto seen = clv_load_image(path.c_str()).image;
        ASSERT_TRUE(plain && damaged && seen);
        // The page is 239, 110, 127 here, so red and blue are 112 apart and exchanging them cannot
        // be overlooked. The palette has red 239 and no blue at all.
        const int x = PAGE.width - 10, y = PAGE.height / 2; // no grey
        const uint8_t *was = plain->row(y) + 3 * x, *is = seen->row(y) + 3 * x;
        EXPECT_EQ(memcmp(was, damaged->row(y) + 3 * x, 3), 0);
        EXPECT_GT(std::abs(was[0] - was[2]), 50);
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(is[i], was[2 - i], 2);
    }
}

TEST(clv_load_image, white_of_lab_is_white)
{
    const temp_folder folder;
    const std::string path = folder / "lab.tif";
    for (const int bits : {8, 16}) {
        const clv_tiff tiff = clv_TIFFOpen(path.c_str(), "w");
        // L is unsigned, with all bits set for 100; a and b are signed, so zero is neutral. At 8
        // bits the first three bytes are the pixel, at 16 all six, which makes the second byte
        // either a or the low half of L.
        const uint8_t white[] = {255, bits == 8 ? uint8_t{0} : uint8_t{255}, 0, 0, 0, 0}; // 100, 0, 0
        for (const auto &[tag, value] :
             std::initializer_list<std::pair<uint32_t, int>>{{TIFFTAG_IMAGEWIDTH, 1},
                                                             {TIFFTAG_IMAGELENGTH, 1},
                                                             {TIFFTAG_BITSPERSAMPLE, bits},
                                                             {TIFFTAG_SAMPLESPERPIXEL, 3},
                                                             {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_CIELAB},
                                                             {TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG}})
            TIFFSetField(tiff.get(), tag, value);
        uint8_t row[sizeof white];
        std::copy(std::begin(white), std::end(white), row);
        TIFFWriteScanline(tiff.get(), row, 0);
        // The handle stays open while the file is loaded, so the pixels and the directory have to
        // be written out first.
        TIFFFlush(tiff.get());
        const auto image = clv_load_image(path.c_str()).image;
        ASSERT_TRUE(image);
        for (int i = 0; i < 3; ++i)
            EXPECT_GE(image->row(0)[i], 254) << bits;
    }
}

TEST(clv_load_image, scales_down_to_fit)
{
    temp_folder folder;
    for (const file_case &file : FILES) {
        SCOPED_TRACE(file.name);
        const std::string path = folder / "page";
        file.write(path);
        // Only the height sets a limit: 17 / 60 of 100 columns are 28.3, so 28. The size in the
        // file has to be kept beside the smaller one.
        const auto image = clv_load_image(path.c_str(), {.fit_width = 1000, .fit_height = 17}).image;
        ASSERT_TRUE(image);
        EXPECT_EQ(image->width, 28);
        EXPECT_EQ(image->height, 17);
        EXPECT_EQ(image->file_width, PAGE.width);
        // Only along the black corner may the average of some pixels differ from the one in their middle.
        EXPECT_LE(difference(*image, file.levels), file.lossy + (file.levels == 256 ? 6 : 20));
        remove(path.c_str());
    }
}

TEST(clv_load_image, reads_sides_above_32767_pixels)
{
    const test_page wide{.width = 70000, .height = 30}, tall{.width = 30, .height = 70000};
    temp_folder folder;
    for (const test_page &page : {wide, tall}) {
        const std::string fax = folder / "fax", bitmap = folder / "bmp";
        write_tiff(fax, page, {.bits = 1, .compression = COMPRESSION_CCITTFAX4});
        write_bmp(bitmap, page);
        for (const std::string &path : {fax, bitmap}) {
            const auto whole = clv_load_image(path.c_str()).image;
            ASSERT_TRUE(whole);
            const int x = page.width - 1, y = page.height - 1;
            // The fax has one bit, so a bright pixel is 255, while the bitmap keeps 254 on the
            // wide page and 249 on the tall one. The lower left corner is black in both.
            EXPECT_EQ(whole->row(y)[x * whole->bytes_per_pixel()], path == fax ? 255 : page.gray(x, y));
            EXPECT_EQ(whole->row(y)[0], 0);
            // The short side would shrink to 0.3 pixels, but there must still be a picture.
            const auto small = clv_load_image(path.c_str(), {.fit_width = 700, .fit_height = 700}).image;
            ASSERT_TRUE(small);
            EXPECT_EQ(std::max(small->width, small->height), 700);
        }
    }
}

TEST(clv_load_image, tells_why_there_is_no_picture)
{
    temp_folder folder;
    const std::string page = folder / "page.pbm";
    write_pnm(page, PAGE, "P4");
    // Goes from an empty path over files that cannot be opened or recognised to broken headers.
    // The last of these asks for about 2.4 * 10^18 bytes without holding one pixel. The good page
    // at the end shows that not everything is refused.
    const struct {
        std::string path;
        clv_img_load_error error;
    } cases[] = {
        {"", CLV_IMG_LOAD_ERR_IMAGE_PTR},
        {folder / "missing", CLV_IMG_LOAD_ERR_OPEN},
        {folder.path(), CLV_IMG_LOAD_ERR_OPEN},
        {folder.file("text", "no picture at all"), CLV_IMG_LOAD_ERR_FORMAT},
        {folder.file("pdf", "%PDF-1.4 and more"), CLV_IMG_LOAD_ERR_PDF},
        {folder.file("no size", "P5 x 12"), CLV_IMG_LOAD_ERR_PNM_SIZE},
        {folder.file("hostile", "P6 900000000 900000000 255 "), CLV_IMG_LOAD_ERR_LOAD},
        {page, CLV_IMG_LOAD_OK},
    };
    for (const auto &row : cases)
        EXPECT_EQ(clv_load_image(row.path.c_str()).error, row.error) << row.path;
    // No file is called page, only page.pbm, so this call has to find it by itself. If there is
    // nothing to find, it reports the same error as a plain loading.
    EXPECT_TRUE(misc_load_image_try_all((folder / "page").c_str()).image);
    EXPECT_EQ(misc_load_image_try_all((folder / "missing").c_str()).error, CLV_IMG_LOAD_ERR_OPEN);
}

TEST(clv_load_image, tells_its_progress_and_can_be_stopped)
{
    temp_folder folder;
    const std::string path = folder / "page";
    write_jpeg(path, {.width = 500, .height = 2000});
    int last = 0;
    std::stop_source source;
    clv_img_load_options options = {.stop = source.get_token(),
                                    .progress = [&](int percent) { last = percent; }};
    // The undisturbed loading has to come first: a stop once requested cannot be taken back, and
    // the options keep the token of this source.
    EXPECT_TRUE(clv_load_image(path.c_str(), options).image);
    EXPECT_EQ(last, 100);

    // The stop is requested from within the loading, at its first report, so the loader must look
    // at the token after that. What it has read by then may not come back as a picture.
    options.progress = [&](int) { source.request_stop(); };
    const clv_img_load_result stopped = clv_load_image(path.c_str(), options);
    EXPECT_EQ(stopped.error, CLV_IMG_LOAD_ERR_STOPPED);
    EXPECT_FALSE(stopped.image);
}

TEST(clv_tiff2jpeg, keeps_colour_polarity_place_and_resolution)
{
    temp_folder folder;
    // 299.7 dots an inch have to become 299, but 118.11 a centimetre, which is 299.9994 an inch,
    // 300. These rows pin down how the resolution is converted.
    const struct {
        const char *name;
        tiff_kind kind;
        clv_img_pixel type;
        int dpi;
    } cases[] = {
        {"grey", {.dots = 299.7}, CLV_IMG_GRAY, 299},
        {"colour", {.channels = 3, .photometric = PHOTOMETRIC_RGB}, CLV_IMG_RGB, 200},
        {"per centimetre", {.dots = 118.11, .unit = RESUNIT_CENTIMETER}, CLV_IMG_GRAY, 300},
        {"fax",
         {.bits = 1, .photometric = PHOTOMETRIC_MINISWHITE, .compression = COMPRESSION_CCITTFAX4},
         CLV_IMG_GRAY,
         200},
        {"colours of a palette", {.photometric = PHOTOMETRIC_PALETTE}, CLV_IMG_RGB, 200},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(row.name);
        const std::string tiff_path = folder / row.name, jpeg_path = tiff_path + ".jpg";
        write_tiff(tiff_path, PAGE, row.kind);
        ASSERT_EQ(clv_tiff2jpeg(tiff_path.c_str(), jpeg_path.c_str()), 0);
        const auto before = clv_load_image(tiff_path.c_str()).image,
                   after = clv_load_image(jpeg_path.c_str()).image;
        ASSERT_TRUE(after);
        EXPECT_EQ(after->pixel_type, row.type);
        EXPECT_EQ(after->x_resolution, row.dpi);
        // Row 5 is black up to x = 4, so 3 lies in the corner, and 50 and 99 in the bright part,
        // where the fax is white. An inverted page would be off by far more than the 12 allowed
        // for the loss of JPEG.
        for (int x : {3, 50, 99})
            for (int i = 0; i < after->bytes_per_pixel(); ++i)
                EXPECT_NEAR(after->row(5)[x * after->bytes_per_pixel() + i],
                            before->row(5)[x * before->bytes_per_pixel() + i], 12);
    }
}

TEST(clv_tiff2jpeg, turns_the_page_as_its_orientation_asks)
{
    temp_folder folder;
    const std::string tiff_path = folder / "tif", jpeg_path = folder / "jpg";
    write_tiff(tiff_path, PAGE,
               {.channels = 3, .photometric = PHOTOMETRIC_RGB, .orientation = ORIENTATION_BOTRIGHT});
    ASSERT_EQ(clv_tiff2jpeg(tiff_path.c_str(), jpeg_path.c_str()), 0);
    const auto turned = clv_load_image(jpeg_path.c_str()).image;
    // Only the tag asks for the half turn; the rows are written as usual. So the last stored
    // pixel, 253, 101, 250, must come first in the JPEG. Without the turn it would be 100, 200, 0.
    const rgb last = PAGE.color(99, 59);
    EXPECT_NEAR(turned->row(0)[0], last.red, 12);
    EXPECT_NEAR(turned->row(0)[2], last.blue, 12);
}

TEST(clv_tiff2jpeg, leaves_no_file_for_a_page_that_cannot_be_read)
{
    temp_folder folder;
    const std::string tiff_path = folder / "tif", jpeg_path = folder / "jpg";
    write_tiff(tiff_path, PAGE, {.compression = COMPRESSION_LZW});
    std::string text = read_text(tiff_path);
    // The header of 8 bytes stays, so the file can still be taken for a TIFF, and the damage lies
    // in the data behind it. This needs a file of at least 1008 bytes.
    std::fill_n(text.begin() + 8, 1000, '\xff');
    EXPECT_EQ(clv_tiff2jpeg(folder.file("damaged", text).c_str(), jpeg_path.c_str()), 1);
    EXPECT_EQ(clv_tiff2jpeg((folder / "missing").c_str(), jpeg_path.c_str()), 1);
    EXPECT_FALSE(std::filesystem::exists(jpeg_path));
}

// Files as a cut connection, a broken disk or an enemy leaves them: an error, or a picture of what is still
// there, but no crash. Under the sanitizers nor an access or an allocation that the file does not justify.
TEST(clv_load_image, survives_damaged_files)
{
    const char *wanted = getenv("KVN_DAMAGE_ROUNDS"); // more than the usual few, to search on purpose
    const int rounds = wanted ? atoi(wanted) : 40;
    // The fixed seed gives the same damage on each run with as many rounds, so a failure can be
    // repeated.
    std::mt19937 random(1);
    temp_folder folder;
    for (const file_case &file : FILES) {
        SCOPED_TRACE(file.name);
        const std::string path = folder / "page";
        file.write(path);
        const std::string whole = read_text(path);
        remove(path.c_str());

        for (size_t eighth = 0; eighth < 8; ++eighth) {
            // From an empty file to seven eighths. Not even the longest piece may pass for a
            // picture, so the loader has to notice that the end is gone.
            const std::string cut = folder.file("cut", whole.substr(0, whole.size() * eighth / 8));
            EXPECT_FALSE(clv_load_image(cut.c_str()).image) << eighth;
            clv_img_check_get_wh(cut.c_str());
        }
        for (int round = 0; round < rounds; ++round) {
            std::string broken = whole;
            // Headers and directories lie at the ends of a file.
            const size_t reach = round % 3 ? std::min<size_t>(broken.size(), 300) : broken.size();
            for (unsigned changes = random() % 4 + 1; changes > 0; --changes) {
                // Odd rounds count from the front, even ones from the back, and two of three stay
                // within 300 bytes. So round 1 hits the beginning, round 2 the end and round 0 any
                // place.
                const size_t at = random() % reach;
                broken[round % 2 ? at : broken.size() - 1 - at] =
                    static_cast<char>(random() % 3 ? random() : 255);
            }
            const std::string damaged = folder.file("damaged", broken);
            clv_img_check_get_wh(damaged.c_str());
            // The result is ignored, since an error and a picture are both allowed; only a crash
            // or a report of a sanitizer fails. Every fourth round also goes through the scaling.
            clv_load_image(damaged.c_str(), {.fit_width = round % 4 == 0 ? 10 : 0});
            remove(damaged.c_str());
        }
    }
}

} // namespace

// Half a gigabyte is far more than any file of this test can justify.
extern "C" const char *__asan_default_options()
{
    // AddressSanitizer looks for this function by its plain name when the program starts, hence
    // the C linkage outside the namespace; without the sanitizer nothing here calls it. With the
    // second option too large a request to malloc gives null instead of ending the program, so the
    // loader has to report it.
    return "max_allocation_size_mb=512:allocator_may_return_null=1";
}
