#include "foundation/clv_img_load.h"
#include "foundation/img_files.h"
#include "platform/process.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace
{

using words = std::vector<std::string>;

// 36 x 18 points at 200 dots per inch, so that a page drawn with as many has the same pixels.
constexpr test_page PAGE = {.width = 100, .height = 50};

class pdfassemble_program : public testing::Test
{
protected:
    temp_folder folder;
    const std::string output = folder / "o.pdf";
    std::string log; // of the last run

    // The exit status of a command in the folder.
    int run(words command)
    {
        std::filesystem::remove(folder / "log");
        const process_result result =
            process_run(command, {.directory = folder.path(), .log_file = folder / "log"});
        log = read_text(folder / "log");
        return result.end == process_end::exited ? result.status : -1;
    }
    int pdfassemble(words arguments)
    {
        arguments.insert(arguments.begin(), KVN_BIN_DIR "/pdfassemble");
        return run(arguments);
    }
};

struct picture {
    const char *name;
    std::function<void(const std::string &)> write;
    double lossy = 0; // the mean difference that is near enough
};

picture tiff_picture(const char *name, tiff_kind kind, double lossy = 0)
{
    return {name, [=](const std::string &path) { write_tiff(path, PAGE, kind); }, lossy};
}
picture png_picture(const char *name, png_kind kind)
{
    return {name, [=](const std::string &path) { write_png(path, PAGE, kind); }};
}
picture bmp_picture(const char *name, bmp_kind kind)
{
    return {name, [=](const std::string &path) { write_bmp(path, PAGE, kind); }};
}
picture pnm_picture(const char *name, int maximum = 255)
{
    return {name, [=](const std::string &path) { write_pnm(path, PAGE, std::string(name, 2), maximum); }};
}
picture jpeg_picture(const char *name, jpeg_kind kind)
{
    return {name, [=](const std::string &path) { write_jpeg(path, PAGE, kind); }, 1};
}

// The mean difference of their samples; 1000 when they differ in size.
double difference(const std::string &drawn, const std::string &source)
{
    const auto page = clv_load_image(drawn.c_str()).image, image = clv_load_image(source.c_str()).image;
    if (!page || !image || page->width != image->width || page->height != image->height)
        return 1000;
    auto sample = [](const clv_img &of, int x, int y, int channel) {
        return of.row(y)[of.pixel_type == CLV_IMG_GRAY ? x : 3 * x + channel];
    };
    double sum = 0;
    for (int y = 0; y < page->height; ++y)
        for (int x = 0; x < page->width; ++x)
            for (int channel = 0; channel < 3; ++channel)
                sum += std::abs(sample(*page, x, y, channel) - sample(*image, x, y, channel));
    return sum / 3 / page->width / page->height;
}

constexpr int WHITE = PHOTOMETRIC_MINISWHITE, BLACK = PHOTOMETRIC_MINISBLACK, G4 = COMPRESSION_CCITTFAX4;

} // namespace

TEST_F(pdfassemble_program, every_kind_of_image_file_becomes_a_page_that_looks_like_it)
{
    const int colours = PHOTOMETRIC_RGB, palette = PHOTOMETRIC_PALETTE, ycbcr = PHOTOMETRIC_YCBCR;
    const picture pictures[] = {
        jpeg_picture("jpeg", {}),
        jpeg_picture("jpeg, grey", {.channels = 1}),
        jpeg_picture("jpeg, progressive", {.progressive = true}),
        tiff_picture("G4, one strip", {.bits = 1, .photometric = WHITE, .compression = G4, .strip = 50}),
        tiff_picture("G4, one strip, 0 black",
                     {.bits = 1, .photometric = BLACK, .compression = G4, .strip = 50}),
        tiff_picture("G4, one strip, low bit first", {.bits = 1,
                                                      .photometric = WHITE,
                                                      .compression = G4,
                                                      .strip = 50,
                                                      .fill_order = FILLORDER_LSB2MSB}),
        tiff_picture("G4, four strips", {.bits = 1, .photometric = WHITE, .compression = G4}),
        tiff_picture("G4, four strips, 0 black", {.bits = 1, .photometric = BLACK, .compression = G4}),
        tiff_picture("G4, tiles", {.bits = 1, .photometric = WHITE, .compression = G4, .tiled = true}),
        tiff_picture("G3", {.bits = 1, .photometric = WHITE, .compression = COMPRESSION_CCITTFAX3}),
        tiff_picture("bits", {.bits = 1, .photometric = WHITE}),
        tiff_picture("bits, low bit first",
                     {.bits = 1, .photometric = WHITE, .fill_order = FILLORDER_LSB2MSB}),
        tiff_picture("bits, PackBits",
                     {.bits = 1, .photometric = WHITE, .compression = COMPRESSION_PACKBITS}),
        tiff_picture("2 bits", {.bits = 2}),
        tiff_picture("4 bits, 0 white", {.bits = 4, .photometric = WHITE}),
        tiff_picture("4 bits, palette", {.bits = 4, .photometric = palette}),
        tiff_picture("8 bits, palette, LZW", {.photometric = palette, .compression = COMPRESSION_LZW}),
        tiff_picture("grey", {}),
        tiff_picture("grey, 0 white, Deflate",
                     {.photometric = WHITE, .compression = COMPRESSION_ADOBE_DEFLATE}),
        tiff_picture("grey, alpha", {.channels = 2}),
        tiff_picture("16 bits, little-endian", {.bits = 16, .mode = "wl"}),
        tiff_picture("16 bits, big-endian", {.bits = 16, .mode = "wb"}),
        tiff_picture("16 bits, little-endian, Deflate, one strip", {.channels = 3,
                                                                    .bits = 16,
                                                                    .photometric = colours,
                                                                    .compression = COMPRESSION_DEFLATE,
                                                                    .mode = "wl",
                                                                    .strip = 50}),
        tiff_picture("colours", {.channels = 3, .photometric = colours}),
        tiff_picture("colours, BigTIFF", {.channels = 3, .photometric = colours, .mode = "w8"}),
        tiff_picture("colours, alpha", {.channels = 4, .photometric = colours}),
        tiff_picture("colours, planes",
                     {.channels = 3, .photometric = colours, .planes = PLANARCONFIG_SEPARATE}),
        tiff_picture("colours, tiles", {.channels = 3, .photometric = colours, .tiled = true}),
        tiff_picture("colours, LZW, one strip",
                     {.channels = 3, .photometric = colours, .compression = COMPRESSION_LZW, .strip = 50}),
        tiff_picture("colours, LZW", {.channels = 3, .photometric = colours, .compression = COMPRESSION_LZW}),
        tiff_picture("JPEG in TIFF",
                     {.channels = 3, .photometric = ycbcr, .compression = COMPRESSION_JPEG, .strip = 64}, 1),
        tiff_picture("JPEG in TIFF, four strips",
                     {.channels = 3, .photometric = ycbcr, .compression = COMPRESSION_JPEG}, 2),
        tiff_picture("JPEG in TIFF, red, green and blue",
                     {.channels = 3, .photometric = colours, .compression = COMPRESSION_JPEG, .strip = 64},
                     1),
        png_picture("png", {}),
        png_picture("png, 1 bit", {PNG_COLOR_TYPE_GRAY, 1}),
        png_picture("png, 4 bits", {PNG_COLOR_TYPE_GRAY, 4}),
        png_picture("png, 16 bits", {PNG_COLOR_TYPE_RGB, 16}),
        png_picture("png, palette of 1 bit",
                    {.color_type = PNG_COLOR_TYPE_PALETTE, .bits = 1, .white_first = true}),
        png_picture("png, palette of 2 bits", {PNG_COLOR_TYPE_PALETTE, 2}),
        png_picture("png, palette of 8 bits", {PNG_COLOR_TYPE_PALETTE, 8}),
        png_picture("png, alpha", {PNG_COLOR_TYPE_RGBA}),
        png_picture("png, interlaced", {.interlaced = true}),
        bmp_picture("bmp, 1 bit", {.bits = 1}),
        bmp_picture("bmp, 1 bit, 0 white", {.bits = 1, .white_first = true}),
        bmp_picture("bmp, 4 bits", {.bits = 4}),
        bmp_picture("bmp, 8 bits", {.bits = 8}),
        bmp_picture("bmp", {}),
        bmp_picture("bmp, 32 bits, top row first", {.bits = 32, .top_down = true}),
        pnm_picture("P1"),
        pnm_picture("P2"),
        pnm_picture("P3"),
        pnm_picture("P4"),
        pnm_picture("P5"),
        pnm_picture("P6"),
        pnm_picture("PT"),
        pnm_picture("P5, up to 100", 100),
        pnm_picture("P6, up to 65535", 65535),
    };
    for (const char *name : {"images", "info"})
        std::filesystem::create_directory(folder / name);
    words arguments = {"-capturepath", folder.path(), "-images",  "images",
                       "-info",        "info",        "-outfile", output};
    for (const picture &row : pictures) {
        row.write(folder / "images/" + row.name);
        folder.file(std::string("info/") + row.name, "version=2\nint image_ppi 200\n");
        arguments.push_back(row.name);
    }
    ASSERT_EQ(pdfassemble(arguments), 0) << log;
    EXPECT_EQ(run({"qpdf", "--check", output}), 0) << log;
    ASSERT_EQ(run({"pdftocairo", "-r", "200", "-png", output, "page"}), 0);
    for (size_t i = 0; i < std::size(pictures); ++i) {
        char name[20];
        snprintf(name, sizeof name, "page-%02zu.png", i + 1);
        EXPECT_LE(difference(folder / name, folder / "images/" + pictures[i].name), pictures[i].lossy)
            << pictures[i].name;
    }
}
