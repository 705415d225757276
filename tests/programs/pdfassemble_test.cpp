/*
 * Runs the built pdfassemble as a process of its own in a temporary folder and judges it by its
 * exit status, its log and the document it leaves. The tests write small pictures, start the
 * program through the fixture and then question the PDF with tools such as pdfinfo, pdfimages and
 * qpdf. Looks are compared by drawing the pages at 200 dots per inch and averaging the difference
 * from the source picture. Each command replaces the shared log, so what a program said must be
 * checked before the next command runs. Shell scripts take the place of ImageMagick and Java where
 * a test needs a tool that fails, signs or stops its caller.
 */
#include "bin_path.h"
#include "config/kvn_cfg.h"
#include "image/clv_img_load.h"
#include "image/icc_profile.h"
#include "image/img_files.h"
#include "platform/process.h"
#include "temp_folder.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <iterator>
#include <sstream>

using testing::HasSubstr;
using testing::Not;

namespace
{

using words = std::vector<std::string>;

// 36 x 18 points at 200 dots per inch, so that a page drawn with as many has the same pixels.
constexpr test_page PAGE = {.width = 100, .height = 50};

// GoogleTest makes a new object for each test, so no test finds the files of another. Commands run
// inside the folder, which is why the tests can name files without a path.
class pdfassemble_program : public testing::Test
{
protected:
    temp_folder folder;
    // Made from folder and therefore declared after it, since members are initialised in the order
    // of their declaration. It is the same file that some command lines call "o.pdf".
    const std::string output = folder / "o.pdf";
    std::string log; // of the last run

    // The exit status of a command in the folder.
    int run(words command)
    {
        // Nothing of an earlier command may remain, or a check for some text could succeed on old
        // output.
        std::filesystem::remove(folder / "log");
        const process_result result =
            process_run(command, {.directory = folder.path(), .log_file = folder / "log"});
        log = read_text(folder / "log");
        // A process ended by a signal has no exit status. It gives -1, which no exiting process
        // can return, so comparisons with 0 and with 1 both fail.
        return result.end == process_end::exited ? result.status : -1;
    }
    int pdfassemble(words arguments)
    {
        // Tests pass the arguments alone. Those that need another copy of the program, or a shell
        // around it, call run() directly.
        arguments.insert(arguments.begin(), bin_path("pdfassemble"));
        return run(arguments);
    }
    // Pictures of the document's pages in their order, with 200 dots per inch.
    words draw()
    {
        words pages;
        // A test may draw several documents. Pictures left from a longer one would be counted as
        // pages of the next.
        std::filesystem::remove_all(folder / "drawn");
        std::filesystem::create_directory(folder / "drawn");
        EXPECT_EQ(run({"pdftocairo", "-r", "200", "-png", output, "drawn/page"}), 0) << log;
        for (const auto &entry : std::filesystem::directory_iterator(folder / "drawn"))
            pages.push_back(entry.path());
        // A directory is listed in no particular order. Sorting by name gives the page order
        // because pdftocairo pads the numbers to equal length: page-02.png comes before
        // page-10.png.
        std::sort(pages.begin(), pages.end());
        return pages;
    }
};

// A picture to be written and compared. Its name is also used as the file name, so it must be
// unique within a table and contain no slash. Names like "jpeg, grey" have no ending, which leaves
// only the content to tell the format.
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
    // The first two characters of the name are the format's magic number, so "P5, up to 100" and
    // "P4 of an old scanner" write P5 and P4 files. A new row has to begin its name in the same
    // way.
    return {name, [=](const std::string &path) { write_pnm(path, PAGE, std::string(name, 2), maximum); }};
}
picture jpeg_picture(const char *name, jpeg_kind kind)
{
    // The tolerance of 1 is there because two JPEG decoders may round the same data differently;
    // the page is drawn by one program and the source is loaded by another.
    return {name, [=](const std::string &path) { write_jpeg(path, PAGE, kind); }, 1};
}

// The mean difference of their samples; 1000 when they differ in size.
double difference(const std::string &drawn, const std::string &source)
{
    const auto page = clv_load_image(drawn.c_str()).image, image = clv_load_image(source.c_str()).image;
    // Samples differ by 255 at most, so 1000 exceeds any tolerance. A picture that cannot be
    // loaded, or a page of the wrong size, thus fails the comparison instead of ending the test.
    if (!page || !image || page->width != image->width || page->height != image->height)
        return 1000;
    // A grey picture has one sample for a pixel, which is returned for all three channels, so a
    // grey source can be compared with a page drawn in colour. In a colour picture, pixel 2 has
    // its samples at 6, 7 and 8 of the row.
    auto sample = [](const clv_img &of, int x, int y, int channel) {
        return of.row(y)[of.pixel_type == CLV_IMG_GRAY ? x : 3 * x + channel];
    };
    double sum = 0;
    for (int y = 0; y < page->height; ++y)
        for (int x = 0; x < page->width; ++x)
            for (int channel = 0; channel < 3; ++channel)
                sum += std::abs(sample(*page, x, y, channel) - sample(*image, x, y, channel));
    // If one channel is off by 3 in all of the 100 x 50 pixels, the sum is 15000 and the result 1.
    // An error in a small area is averaged away in the same manner, so a row with a tolerance of 0
    // is much stricter than one with 1.
    return sum / 3 / page->width / page->height;
}

constexpr int WHITE = PHOTOMETRIC_MINISWHITE, BLACK = PHOTOMETRIC_MINISBLACK, G4 = COMPRESSION_CCITTFAX4;

} // namespace

TEST_F(pdfassemble_program, every_kind_of_image_file_becomes_a_page_that_looks_like_it)
{
    const int colours = PHOTOMETRIC_RGB, palette = PHOTOMETRIC_PALETTE, ycbcr = PHOTOMETRIC_YCBCR;
    // A strip of 50 rows, or of 64, holds the whole page in one piece, while the rows without that
    // setting and those with tiles split it. An image in a PDF is a single stream, so the pieces
    // cannot simply be copied one after the other. Bit order, byte order, polarity and compression
    // are varied because a mistake in one of them would only show in that combination. A tolerance
    // that is not given is 0: the page must match its source exactly.
    const picture pictures[] = {
        jpeg_picture("jpeg", {}),
        jpeg_picture("jpeg, grey", {.channels = 1}),
        jpeg_picture("jpeg, progressive", {.progressive = true}),
        jpeg_picture("jpeg, printing inks", {.channels = 4}),
        tiff_picture("printing inks", {.channels = 4, .photometric = PHOTOMETRIC_SEPARATED}),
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
        tiff_picture("grey, gaps between strips", {.gap = 7}),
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
        tiff_picture("colours, planes, 16 bits",
                     {.channels = 3, .bits = 16, .photometric = colours, .planes = PLANARCONFIG_SEPARATE}),
        tiff_picture("colours, tiles", {.channels = 3, .photometric = colours, .tiled = true}),
        tiff_picture("colours, LZW, one strip",
                     {.channels = 3, .photometric = colours, .compression = COMPRESSION_LZW, .strip = 50}),
        tiff_picture("colours, LZW", {.channels = 3, .photometric = colours, .compression = COMPRESSION_LZW}),
        tiff_picture("JPEG in TIFF",
                     {.channels = 3, .photometric = ycbcr, .compression = COMPRESSION_JPEG, .strip = 64}, 1),
        tiff_picture("JPEG in TIFF, four strips",
                     {.channels = 3, .photometric = ycbcr, .compression = COMPRESSION_JPEG}, 1),
        tiff_picture("JPEG in TIFF, four strips, red, green and blue",
                     {.channels = 3, .photometric = colours, .compression = COMPRESSION_JPEG}),
        tiff_picture("JPEG in TIFF, four strips, grey", {.compression = COMPRESSION_JPEG}),
        tiff_picture("JPEG in TIFF, tiles",
                     {.channels = 3, .photometric = ycbcr, .compression = COMPRESSION_JPEG, .tiled = true},
                     2),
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
    // Pages are looked up by name below the images and info folders, which are themselves taken
    // relative to the capture path.
    words arguments = {"-capturepath", folder.path(), "-images",  "images",
                       "-info",        "info",        "-outfile", output};
    for (const picture &row : pictures) {
        row.write(folder / "images/" + row.name);
        // PNM files carry no resolution of their own. At 200 dots per inch, 100 x 50 pixels make a
        // page of 36 x 18 points, and drawing it at 200 gives back the same pixels; any other
        // value would make the sizes differ.
        folder.file(std::string("info/") + row.name, "version=2\nint image_ppi 200\n");
        arguments.push_back(row.name);
    }
    ASSERT_EQ(pdfassemble(arguments), 0) << log;
    EXPECT_EQ(run({"qpdf", "--check", output}), 0) << log;
    const words drawn = draw();
    // Drawn pages and table rows are paired by index below, so the test cannot go on with another
    // number of pages.
    ASSERT_EQ(drawn.size(), std::size(pictures));
    for (size_t i = 0; i < drawn.size(); ++i)
        EXPECT_LE(difference(drawn[i], folder / "images/" + pictures[i].name), pictures[i].lossy)
            << pictures[i].name;
}

// Other viewers show them as ours do, and archives can still have the document.
TEST_F(pdfassemble_program, pictures_keep_their_colour_profiles)
{
    const int colours = PHOTOMETRIC_RGB, palette = PHOTOMETRIC_PALETTE, inks = PHOTOMETRIC_SEPARATED;
    // PDF/A-1 is based on PDF 1.4, which knows ICC profiles of version 2 only. With a version 4
    // profile the colours and the archive mark must both be kept nevertheless.
    for (const double version : {2.1, 4.3}) {
        // The writers below hold a reference to this string, so they have to run before this round
        // of the loop ends.
        const std::string own = swapping_profile(version);
        // The profile reaches the page by different ways: from a JPEG, from PNG with and without
        // alpha, from a palette and from a picture that must be mirrored. The last row puts the
        // same RGB profile on four inks, whose number of channels it does not fit.
        const picture pictures[] = {
            {"jpeg", [&](const std::string &path) { write_jpeg(path, PAGE, {.profile = own}); }, 1},
            {"png", [&](const std::string &path) { write_png(path, PAGE, {.profile = own}); }, 1},
            {"png, alpha",
             [&](const std::string &path) {
                 write_png(path, PAGE, {.color_type = PNG_COLOR_TYPE_RGBA, .profile = own});
             },
             1},
            tiff_picture("tiff", {.channels = 3, .photometric = colours, .profile = own}, 1),
            tiff_picture("tiff, palette", {.photometric = palette, .profile = own}, 1),
            tiff_picture(
                "tiff, mirrored",
                {.channels = 3, .photometric = colours, .orientation = ORIENTATION_TOPRIGHT, .profile = own},
                1),
            tiff_picture("inks, a profile for light", {.channels = 4, .photometric = inks, .profile = own}),
        };
        words arguments = {"-hasxmp", "-outfile", output};
        for (const picture &row : pictures) {
            row.write(folder / row.name);
            arguments.push_back(row.name);
        }
        ASSERT_EQ(pdfassemble(arguments), 0) << log;
        const words drawn = draw();
        // at() throws when a page is absent, which fails the test, where [] would read past the
        // end of the list.
        for (size_t i = 0; i < std::size(pictures); ++i)
            EXPECT_LE(difference(drawn.at(i), folder / pictures[i].name), pictures[i].lossy)
                << pictures[i].name;
        run({"pdfinfo", "-meta", output});
        EXPECT_THAT(log, HasSubstr("<pdfaid:part>1</pdfaid:part>"));
        EXPECT_LT(std::filesystem::file_size(output), 200'000u); // each profile is there once

        // Such a document's page goes on with its profile, too.
        ASSERT_EQ(pdfassemble({"-outfile", "one.pdf", "jpeg"}), 0) << log;
        // The document of the first run is the input page of the second. Its picture is still
        // compared with the original JPEG, so a profile dropped on the way would show.
        ASSERT_EQ(pdfassemble({"-outfile", output, "one.pdf"}), 0) << log;
        EXPECT_LE(difference(draw().at(0), folder / "jpeg"), 1);
    }
}

TEST_F(pdfassemble_program, jpeg_data_of_red_green_and_blue_keeps_its_colours)
{
    // Such a file does not tell its dots per inch: there are 300.
    write_jpeg(folder / "a.jpg", {.width = 150, .height = 75}, {.unmarked_rgb = true});
    // The reference has PAGE's 100 x 50 pixels. The JPEG's 150 x 75 at 300 dots per inch are half
    // an inch by a quarter, which is also 100 x 50 when drawn at 200. The larger tolerance below
    // allows for this scaling.
    write_png(folder / "a.png", PAGE);
    ASSERT_EQ(pdfassemble({"-outfile", output, "a.jpg"}), 0) << log;
    EXPECT_LE(difference(draw().at(0), folder / "a.png"), 5);
    // The text can be found in the raw bytes of the document because the JPEG data is embedded
    // without another compression around it.
    EXPECT_THAT(read_text(output), HasSubstr("Adobe")); // the mark without which some viewers see YCbCr
}

// ---- what is in the document ----

TEST_F(pdfassemble_program, jpeg_and_fax_data_goes_in_as_it_is)
{
    write_jpeg(folder / "a.jpg", {.width = 1000, .height = 500});
    const std::string picture = read_text(folder / "a.jpg");
    // Behind the first picture's end come filler and a second picture. None of that may enter the
    // document: the picture extracted below must equal a.jpg alone.
    folder.file("photo.jpg", picture + std::string(3'000'000, 'x') + picture); // as telephones write them
    write_tiff(folder / "a.tif", PAGE, {.bits = 1, .photometric = WHITE, .compression = G4, .strip = 50});
    ASSERT_EQ(
        pdfassemble({"-status-file", "s", "-total", "3", "-outfile", output, "a.jpg", "photo.jpg", "a.tif"}),
        0)
        << log;
    // Positions count from 0, so the last line of three pages says 2. The total is only what the
    // option gave.
    EXPECT_EQ(read_text(folder / "s"), "pos=0 total=3\npos=1 total=3\npos=2 total=3\n");
    EXPECT_EQ(run({"qpdf", "--check", output}), 0) << log;
    // With -all, pdfimages writes embedded data in its own format without decoding it. Comparing
    // bytes therefore proves that nothing was compressed anew, where a comparison of pixels could
    // not.
    ASSERT_EQ(run({"pdfimages", "-all", output, "image"}), 0);
    EXPECT_EQ(read_text(folder / "image-000.jpg"), picture);
    EXPECT_EQ(read_text(folder / "image-001.jpg"), picture);
    const clv_tiff tiff = clv_TIFFOpen((folder / "a.tif").c_str(), "r");
    // The strip has all 50 rows, so strip 0 is the complete fax data. It is read raw, since the
    // PDF should hold the compressed bytes themselves.
    std::string strip(TIFFGetStrileByteCount(tiff.get(), 0), '\0');
    TIFFReadRawStrip(tiff.get(), 0, strip.data(), static_cast<tmsize_t>(strip.size()));
    EXPECT_EQ(read_text(folder / "image-002.ccitt"), strip);
}

TEST_F(pdfassemble_program, pages_have_the_size_of_the_paper)
{
    // All of 100 x 50 pixels.
    const struct {
        picture file;
        const char *size;
    } pages[] = {
        {jpeg_picture("200 dots an inch", {}), "36 x 18"},
        {jpeg_picture("79 dots a centimetre", {.density_unit = 2, .density = 79}), "35 x 17"},
        {jpeg_picture("no unit", {.density_unit = 0, .density = 1}), "24 x 12"},
        {tiff_picture("TIFF", {}), "36 x 18"},
        {tiff_picture("TIFF, 59.055 dots a centimetre", {.dots = 59.055, .unit = RESUNIT_CENTIMETER}),
         "48 x 24"},
        {tiff_picture("TIFF, no unit", {.unit = RESUNIT_NONE}), "24 x 12"},
        {png_picture("PNG", {}), "36 x 18"},
        {bmp_picture("BMP", {}), "48 x 24"},
        {pnm_picture("P5"), "48 x 24"},
        {pnm_picture("P4 of an old scanner"), "72 x 36"},
    };
    std::filesystem::create_directory(folder / "info");
    folder.file("info/BMP", "version=2\nint image_ppi 150\n");
    folder.file("info/P5", "version=2\nint image_ppi 150\n");
    // This info file has neither a version line nor image_ppi. The resolution has to be taken out
    // of the settings text: 100 dots per inch turn 100 pixels into 72 points.
    folder.file("info/P4 of an old scanner", "string settings \"colormode:fax+dpi:100+gamma:1\"\n");
    words arguments = {"-infos", "info", "-outfile", output};
    for (const auto &page : pages) {
        page.file.write(folder / page.file.name);
        arguments.push_back(page.file.name);
    }
    ASSERT_EQ(pdfassemble(arguments), 0) << log;
    // pdfinfo lists page sizes one by one only when a page range is asked for. A last page beyond
    // the end is reduced to the real one.
    ASSERT_EQ(run({"pdfinfo", "-l", "99", output}), 0);
    for (size_t i = 0; i < std::size(pages); ++i) {
        char line[100];
        // The number is padded to four places because pdfinfo prints it so; the text is searched
        // for literally.
        snprintf(line, sizeof line, "Page %4zu size:  %s pts", i + 1, pages[i].size);
        EXPECT_THAT(log, HasSubstr(line)) << pages[i].file.name;
    }
}

TEST_F(pdfassemble_program, metadata_comes_from_options_then_the_parameter_file_then_defaults)
{
    write_jpeg(folder / "a.jpg", PAGE);
    const words page = {"-outfile", output, "a.jpg"};
    // Appends output and page to the options, makes the document and returns what pdfinfo says
    // about it. The log of pdfassemble itself is overwritten by then. Without a part, the general
    // information is asked for.
    auto document = [&](words arguments, const char *part) {
        arguments.insert(arguments.end(), page.begin(), page.end());
        EXPECT_EQ(pdfassemble(arguments), 0) << log;
        run(part ? words{"pdfinfo", part, output} : words{"pdfinfo", output});
        return log;
    };
    // The open parenthesis would unbalance a PDF string if it were not escaped, and the umlaut
    // tests the text encoding. The subject is not given and has to come from the defaults. With
    // -haspdf alone no XMP may be written.
    std::string info =
        document({"-haspdf", "-title", "A (1", "-author", "Müller", "-version", "6.02.43"}, nullptr);
    for (const char *line :
         {"Title:           A (1\n", "Author:          Müller\n", "Subject:         DRX Scanner Output\n",
          "Producer:        Korvane V6.02.43 ", "Metadata Stream: no\n"})
        EXPECT_THAT(info, HasSubstr(line));

    // A title without -haspdf or -hasxmp is enough to get both kinds of metadata, whereas a
    // command line with no metadata option at all, further below, gets no XMP.
    info = document({"-title", "Alone"}, nullptr);
    EXPECT_THAT(info, HasSubstr("Title:           Alone\n"));
    EXPECT_THAT(info, HasSubstr("Metadata Stream: yes\n"));

    // XML needs the < escaped, and the semicolon separates keywords, so "x;y" has to become two
    // list items.
    std::string xmp = document({"-hasxmp", "-title", "a < b", "-keywords", "x;y"}, "-meta");
    for (const char *part : {"a &lt; b", "<rdf:li>x</rdf:li><rdf:li>y</rdf:li>", "http://www."})
        EXPECT_THAT(xmp, HasSubstr(part));
    EXPECT_THAT(xmp, Not(HasSubstr("Unknown"))); // no value that the format knows
    EXPECT_THAT(document({"-hasxmp", "-marker", "True"}, "-meta"), HasSubstr("<xmpRights:Marked>True<"));
    EXPECT_EQ(document({}, "-meta"), "");

    // A parameter file displaces the metadata options as a whole instead of filling their gaps. It
    // names no title, yet "lost" is not used and the default appears; its hasxmp 0 also overrules
    // -hasxmp.
    folder.file("par", "version=1\ngroup PdfassemblePar {\n string author \"Someone\"\n int hasxmp 0\n}\n");
    info = document({"-haspdf", "-hasxmp", "-title", "lost", "-parameterfile", "par"}, nullptr);
    for (const char *line :
         {"Title:           Scanned Image\n", "Author:          Someone\n", "Metadata Stream: no\n"})
        EXPECT_THAT(info, HasSubstr(line));
}

// ---- command lines as jobs have them ----

TEST_F(pdfassemble_program, a_jobs_pages_and_metadata_are_found_in_its_folders)
{
    for (const char *name : {"job/images/0000", "job/info/0000", "tmp/recover/0000", "tmp/info"})
        std::filesystem::create_directories(folder / name);
    write_jpeg(folder / "job/images/0000/0001", PAGE);
    write_jpeg(folder / "job/images/0000/0002", PAGE);
    // Page 0002 is in both folders, and the one in tmp/recover must win. Its size tells which was
    // taken: 300 pixels at 200 dots per inch are 108 points, while the other would give 36 x 18.
    write_jpeg(folder / "tmp/recover/0000/0002", {.width = 300, .height = 300});
    // The option gives just the file's name; it is found in the info folder below the temporary
    // capture path. The creation date inside must also reach the PDF's own information, while the
    // bare year of the change date must not produce a ModDate.
    folder.file("tmp/info/multi-page.xmp",
                "<?xpacket begin=''?><x> job <xmp:CreateDate>2027-01-03T14:22:49.00Z</xmp:CreateDate>"
                "<xmp:ModifyDate>2027</xmp:ModifyDate></x><?xpacket end='w'?>");
    // Several options come with an empty value, which has to count as not given for a status file
    // or a signer's parameter file. The folder out/deep does not exist yet, so the program has to
    // create it.
    const words arguments = {"-images",
                             "images",
                             "-special",
                             "special",
                             "-info",
                             "info",
                             "-compr",
                             "no",
                             "-resample",
                             "orginal",
                             "-tmp-path",
                             "tmp/1",
                             "-xmp-file",
                             "multi-page.xmp",
                             "-total",
                             "2",
                             "-capturepath",
                             "job",
                             "-capturepath-tmp",
                             "tmp",
                             "-status-file",
                             "",
                             "-portable-signer-par-file",
                             "",
                             "-jsign-pdf-par-file",
                             "",
                             "-outfile",
                             "out/deep/o.pdf",
                             "0000/0001",
                             "0000/0002"};
    ASSERT_EQ(pdfassemble(arguments), 0) << log;
    run({"pdfinfo", "-l", "2", "out/deep/o.pdf"});
    EXPECT_THAT(log, HasSubstr("Page    1 size:  36 x 18 pts"));
    EXPECT_THAT(log, HasSubstr("Page    2 size:  108 x 108 pts"));
    EXPECT_THAT(log, Not(HasSubstr("ModDate")));
    run({"pdfinfo", "-isodates", "out/deep/o.pdf"});
    EXPECT_THAT(log, HasSubstr("CreationDate:    2027-01-03T14:22:49Z\n"));
    run({"pdfinfo", "-meta", "out/deep/o.pdf"});
    EXPECT_THAT(log, HasSubstr("> job <"));

    // Such a file starts with the program's name, which must not be taken for a page. Options may
    // spread over lines, quotes keep words together, and # drops the rest of its line: the title
    // is "From a list".
    folder.file("list", "pdfassemble -haspdf \n-title \"From a list\" # not this\n\"job/images/0000/0001\"\n"
                        "-outfile \"o.pdf\"\n");
    ASSERT_EQ(pdfassemble({"--cmd-line-file", "list"}), 0) << log;
    run({"pdfinfo", output});
    EXPECT_THAT(log, HasSubstr("Title:           From a list\n"));
}

TEST_F(pdfassemble_program, every_option_is_known_and_the_log_tells_its_value)
{
    // Each echo is the text expected in the log for that row. Values are shown as understood, so
    // "off" appears as 0, and passwords are left blank. An empty echo is contained in any log; for
    // those rows only the check for "unrecognized" at the end proves something.
    const struct {
        const char *option, *value, *echo; // no value: it takes none
    } options[] = {
        {"-verbose", nullptr, "pasting 1 files together.\n"},
        {"-haspdf", nullptr, ""},
        {"-hasxmp", nullptr, ""},
        {"-mac", "0011", "mac:             >0011<\n"},
        {"-title", "t", "title:           >t<\n"},
        {"-serial", "s", "serial:          >s<\n"},
        {"-devicename", "d", "devicename:      >d<\n"},
        {"-author", "a", "author:          >a<\n"},
        {"-subject", "j", "subject:         >j<\n"},
        {"-rights", "r", "rights:          >r<\n"},
        {"-version", "v", "version:         >v<\n"},
        {"-keywords", "k", "keywords:        >k<\n"},
        {"-webstatement", "w", "webstatement:    >w<\n"},
        {"-marker", "m", "marker:          >m<\n"},
        {"-profile", "p", "profile:         >p<\n"},
        {"-images", "x", "images:          >x<\n"},
        {"-infos", "i", "infos:           >i<\n"},
        {"-special", "y", "special:         >y<\n"},
        {"-capturepath", "c", "capturepath:     >c<\n"},
        {"-capturepath-tmp", "q", "capturepath_tmp: >q<\n"},
        {"-parameterfile", "e", "parameterfile:   >e<\n"},
        {"-status-file", "u", "status_file:     >u<\n"},
        {"-total", "7", "total:           >7<\n"},
        {"-xmp-file", "z", "xmp_file:        >z<\n"},
        {"-compr", "off", "compr          >0<\n"},
        {"--resample", "150", "resample       >150<\n"},
        {"-image-magick", "g", ""},
        {"-tmp-path", "h", "tmp_path         >h<\n"},
        {"-portable-signer", "1", "portable_signer:            >1<\n"},
        {"-portable-signer-file", "2", "portable_signer_file:       >2<\n"},
        {"-portable-signer-active", "0", "portable_signer_active      >0<\n"},
        {"-portable-signer-passwd", "secret", "portable_signer_passwd:     \n"},
        {"-portable-signer-javaw-path", "3", "portable_signer_javaw_path  >3<\n"},
        {"-portable-signer-par-file", "4", "portable_signer_par_file  >4<\n"},
        {"-jsign-pdf", "5", "jsign_pdf:            >5<\n"},
        {"-jsign-pdf-file", "6", "jsign_pdf_file:       >6<\n"},
        {"-jsign-pdf-active", "0", "jsign_pdf_active      >0<\n"},
        {"-jsign-pdf-passwd", "secret", "jsign_pdf_passwd:     \n"},
        {"-jsign-pdf-javaw-path", "8", "jsign_pdf_javaw_path  >8<\n"},
        {"-jsign-pdf-par-file", "9", "jsign_pdf_par_file  >9<\n"},
        {"-outfile", "o", "outfile:         >o<\n"},
    };
    // Profile and parameter file are opened when their options are handled, and an absent one ends
    // the program, so both need real content here.
    folder.file("p", icc_srgb());
    folder.file("e", "version=2\n");
    // The page stands before the options, which shows that options are still recognised after a
    // file name.
    words arguments = {"page"};
    for (const auto &row : options) {
        arguments.push_back(row.option);
        if (row.value)
            arguments.push_back(row.value);
    }
    EXPECT_EQ(pdfassemble(arguments), 1); // there is no such page
    for (const auto &row : options)
        EXPECT_THAT(log, HasSubstr(row.echo)) << row.option;
    // The path proves three arguments at work together: c from -capturepath, x from -images and
    // the page's own name.
    EXPECT_THAT(log, HasSubstr("doesn't exist >c/x/page<"));
    EXPECT_THAT(log, Not(HasSubstr("secret")));
    EXPECT_THAT(log, Not(HasSubstr("unrecognized")));
}

// Each command line lacks something or asks for help, and ends with status 1. The help request has
// both page and output, and must still write nothing.
TEST_F(pdfassemble_program, without_pages_or_output_there_is_only_advice)
{
    write_jpeg(folder / "a.jpg", PAGE);
    EXPECT_EQ(pdfassemble({"-outfile", output}), 1);
    EXPECT_THAT(log, HasSubstr("pdfassemble: No input files given. Exiting now.\n"));
    EXPECT_FALSE(std::filesystem::exists(output));
    EXPECT_EQ(pdfassemble({"a.jpg"}), 1);
    EXPECT_THAT(log, HasSubstr("pdfassemble: No output file given. Exiting now\n"));
    EXPECT_EQ(pdfassemble({"-help", "-outfile", output, "a.jpg"}), 1);
    EXPECT_THAT(log, HasSubstr("pdfassemble: usage\n"));
    EXPECT_EQ(pdfassemble({"--cmd-line-file", "missing"}), 1);
    EXPECT_FALSE(std::filesystem::exists(output));
}

TEST_F(pdfassemble_program, what_it_does_not_understand_changes_nothing)
{
    write_jpeg(folder / "a.jpg", PAGE);
    folder.file("text", "no profile");
    // A recognisable old content shows whether the program so much as opened the output before it
    // had checked its command line.
    folder.file("o.pdf", "before");
    // One row for each way to be wrong: a misspelt name, a value that is absent, an abbreviation
    // that fits several options, a value out of range and a file that is absent or of the wrong
    // kind. The value 3OO is written with letters, so a number parser that stops at the first bad
    // character would accept it as 3.
    const struct {
        words arguments;
        const char *reason;
    } lines[] = {
        {{"-tilte", "x"}, "unrecognized option '-tilte'"},
        {{"-capturepath_tmp", "x"}, "unrecognized option"},
        {{"-title"}, "option '-title' requires an argument"},
        {{"-p", "x"}, "ambiguous"},
        {{"-compr", "maybe"}, "-compr cannot be >maybe<"},
        {{"-resample", "3OO"}, "-resample cannot be >3OO<"},
        {{"-total", "-1"}, "-total cannot be >-1<"},
        {{"-images", ""}, "-images cannot be ><"},
        {{"-profile", "none"}, "no RGB profile >none<"},
        {{"-profile", "text"}, "no RGB profile >text<"},
        {{"-xmp-file", "none"}, "no xmp file >none<"},
        {{"-xmp-file", "text"}, "no xmp file >text<"},
        {{"-parameterfile", "none"}, "no parameter file >none<"},
        {{""}, "file doesn't exist ><"},
        {{"b.jpg"}, "file doesn't exist >b.jpg<"}, // the page before it would only replace the document
    };
    for (const auto &line : lines) {
        // The line is valid up to here and would replace the document, so the failure can only
        // come from what the row adds.
        words arguments = {"a.jpg", "-outfile", "o.pdf"};
        arguments.insert(arguments.end(), line.arguments.begin(), line.arguments.end());
        EXPECT_EQ(pdfassemble(arguments), 1);
        EXPECT_THAT(log, HasSubstr(line.reason));
        EXPECT_EQ(read_text(output), "before") << line.reason;
    }
}

TEST_F(pdfassemble_program, the_document_alone_goes_to_standard_output)
{
    write_jpeg(folder / "a.jpg", PAGE);
    // A dash as output file means standard output. Everything the program has to tell must then go
    // to standard error, or it would end up inside the PDF.
    const std::string command = "'" + bin_path("pdfassemble") + "' -title T -outfile - a.jpg";
    ASSERT_EQ(run({"sh", "-c", command + " >o.pdf"}), 0);
    EXPECT_THAT(log, HasSubstr("title:           >T<\n"));
    EXPECT_EQ(run({"qpdf", "--check", output}), 0) << log;
    // Writes to /dev/full fail as on a full disk. That may surface only when buffered data is
    // flushed, and still has to give status 1.
    EXPECT_EQ(run({"sh", "-c", command + " >/dev/full"}), 1);

    // The shell closes standard output before the program starts. The next file opened would then
    // get descriptor 1, and messages printed to standard output would land in the document. The
    // check on the first bytes below catches that.
    EXPECT_EQ(run({"sh", "-c", "'" + bin_path("pdfassemble") + "' -outfile o.pdf a.jpg >&-"}), 0);
    EXPECT_TRUE(read_text(output).starts_with("%PDF-")); // and not with what the log would tell
}

// ---- failures ----

TEST_F(pdfassemble_program, a_page_that_fails_costs_no_page_before_it)
{
    write_jpeg(folder / "a.jpg", PAGE);
    // PNM has no resolution of its own, so without an info file this page has to fail, though the
    // picture is sound.
    write_pnm(folder / "no-info", PAGE, "P5");
    folder.file("text", "no image at all");
    const struct {
        const char *page, *reason;
    } failures[] = {
        {"missing", "file doesn't exist >missing<"},
        {"text", "ERROR image type none 0 >text<"},
        {"no-info", "ERROR: read info file >no-info<"},
    };
    for (const auto &row : failures) {
        // The bad page stands between two good ones. One page is expected in the result: work
        // stops at the failure, what came before is kept as a valid document, and the status still
        // reports the error.
        EXPECT_EQ(pdfassemble({"-outfile", output, "a.jpg", row.page, "a.jpg"}), 1);
        EXPECT_THAT(log, HasSubstr(row.reason));
        EXPECT_EQ(run({"qpdf", "--check", output}), 0) << log;
        run({"pdfinfo", output});
        EXPECT_THAT(log, HasSubstr("Pages:           1\n")) << row.page;
    }
    // A document without any page would only take the place of an older one.
    const std::string before = read_text(output);
    EXPECT_EQ(pdfassemble({"-outfile", output, "missing"}), 1);
    EXPECT_EQ(read_text(output), before);
}

TEST_F(pdfassemble_program, no_page_is_cut_off_unnoticed)
{
    const tiff_kind fax = {.bits = 1, .photometric = WHITE, .compression = G4};
    const picture with_thumbnail = {"jpeg with a thumbnail", [](const std::string &path) {
                                        write_jpeg(path, PAGE);
                                        std::string whole = read_text(path);
                                        // Inserted right after the two bytes that start a JPEG: an
                                        // application segment whose length, 6, counts its own two
                                        // bytes and four of content. The content is a start and an
                                        // end marker. A search for the first end marker would stop
                                        // there and take the cut file for complete. The explicit
                                        // size of 8 is needed because the text contains a zero
                                        // byte.
                                        whole.insert(2, std::string("\xff\xe1\0\x06\xff\xd8\xff\xd9", 8));
                                        std::ofstream(path, std::ios::binary) << whole;
                                    }};
    const picture pictures[] = {jpeg_picture("jpeg", {}), with_thumbnail,
                                png_picture("png", {}),   bmp_picture("bmp", {}),
                                pnm_picture("P6"),        tiff_picture("colours", {}),
                                tiff_picture("fax", fax), png_picture("png 1", {PNG_COLOR_TYPE_GRAY, 1})};
    write_jpeg(folder / "a.jpg", PAGE);
    std::filesystem::create_directory(folder / "info");
    // Without an info file the P6 picture would be refused even when it is whole, and the cuts
    // would prove nothing.
    folder.file("info/part", "version=2\n");
    for (const picture &row : pictures) {
        row.write(folder / row.name);
        const std::string whole = read_text(folder / row.name);
        // Of a file with 800 bytes, 100, 400, 700 and then all 800 are kept. The full length is
        // the counter-check: the comparison gives the expected status, 1 for a cut file and 0 for
        // the whole one.
        for (size_t eighths : {1, 4, 7, 8}) {
            folder.file("part", whole.substr(0, whole.size() * eighths / 8));
            EXPECT_EQ(pdfassemble({"-infos", "info", "-outfile", output, "a.jpg", "part"}), eighths < 8)
                << row.name << eighths;
        }
        folder.file("part", whole.substr(0, whole.size() / 2)); // the converter has no complaint
        EXPECT_EQ(pdfassemble({"-infos", "info", "-resample", "50", "-outfile", output, "part"}), 1)
            << row.name;
    }
}

TEST_F(pdfassemble_program, a_jpeg_file_that_nobody_can_show_is_no_page)
{
    write_jpeg(folder / "a.jpg", PAGE);
    std::string data = read_text(folder / "a.jpg");
    // The marker takes two bytes and the segment's length two more, so offset 4 is the byte with
    // the table's number. The picture still refers to the old number and can no longer be decoded,
    // although its structure and length are intact.
    data[data.find("\xff\xdb") + 4] = 3; // its first table is now one that no colour uses
    folder.file("a.jpg", data);
    EXPECT_EQ(pdfassemble({"-outfile", output, "a.jpg"}), 1);
    EXPECT_FALSE(std::filesystem::exists(output));
}

// What a power cut leaves of a file whose blocks had not all reached the disk.
TEST_F(pdfassemble_program, a_jpeg_page_with_a_lost_block_is_no_success)
{
    // A usual block size of file systems. The page is made large enough for its files to span
    // several such blocks.
    constexpr size_t BLOCK = 4096;
    const test_page large = {.width = 1200, .height = 900};
    write_jpeg(folder / "a.jpg", large);
    write_jpeg(folder / "blank.jpg", large, {.blank = true}); // sound, and all zeros, too
    write_tiff(folder / "a.tif", large,
               {.channels = 3, .photometric = PHOTOMETRIC_YCBCR, .compression = COMPRESSION_JPEG});
    // Makes sure that the counter-example really has a block's worth of zeros in it. Otherwise it
    // could not show that a simple search for zeros would reject good pictures.
    ASSERT_THAT(read_text(folder / "blank.jpg"), HasSubstr(std::string(BLOCK, '\0')));
    ASSERT_EQ(pdfassemble({"-outfile", "a.pdf", "a.jpg"}), 0) << log;
    for (const std::string name : {"a.jpg", "a.tif", "a.pdf", "blank.jpg"}) {
        std::string data = read_text(folder / name);
        // Rounded down to the start of a block: 100000 bytes give 50000, which lies in block 12
        // and becomes 49152. Headers at the beginning and tables at the end are thereby likely to
        // stay whole, and the file keeps its length.
        const size_t middle = data.size() / 2 / BLOCK * BLOCK;
        if (name != "blank.jpg")
            data.replace(middle, BLOCK, BLOCK, '\0');
        folder.file("page", data);
        const bool is_damaged = name != "blank.jpg";
        // The undamaged file has to pass first, so that the failure of its copy can be blamed on
        // the zeros alone.
        EXPECT_EQ(pdfassemble({"-outfile", output, name}), 0) << log;
        EXPECT_EQ(pdfassemble({"-outfile", output, "page"}), is_damaged) << name;
        // Resampling sends the page through ImageMagick, which is a different way to the document
        // and needs the same result.
        EXPECT_EQ(pdfassemble({"-resample", "50", "-outfile", output, "page"}), is_damaged) << name;
        EXPECT_EQ(run({bin_path("tiffassemble"), name, "o.tif"}), 0) << log;
        // For the other program any status but 0 counts as a failure.
        EXPECT_EQ(run({bin_path("tiffassemble"), "page", "o.tif"}) != 0, is_damaged) << name;
    }
}

TEST_F(pdfassemble_program, a_damaged_fax_page_is_no_success)
{
    write_tiff(folder / "good", PAGE,
               {.bits = 1, .photometric = WHITE, .compression = G4, .strip = PAGE.height});
    std::string data = read_text(folder / "good");
    {
        const clv_tiff tiff = clv_TIFFOpen((folder / "good").c_str(), "r");
        // The second half of the fax data is overwritten. With an offset of 8 and 100 bytes of
        // data, these are the bytes 58 to 107. The directory of the TIFF stays as it was, so only
        // decoding can find the damage.
        const uint64_t half = TIFFGetStrileByteCount(tiff.get(), 0) / 2;
        data.replace(TIFFGetStrileOffset(tiff.get(), 0) + half, half, half, '\0');
    }
    folder.file("bad", data);
    EXPECT_EQ(pdfassemble({"-outfile", output, "good"}), 0) << log;
    const std::string before = read_text(output);
    // What remains has to be byte for byte the document of the first page alone: neither the
    // damaged page nor the good one after it may be in there.
    EXPECT_EQ(pdfassemble({"-outfile", output, "good", "bad", "good"}), 1);
    EXPECT_THAT(log, HasSubstr("damaged >bad<"));
    EXPECT_EQ(read_text(output), before);

    // A classic TIFF header has 8 bytes, and the fax data follows it here. Since such data goes
    // into a PDF unchanged, its first 20 bytes serve to find it there; the next 20 are then
    // zeroed, which damages the page inside the document.
    const std::string fax = read_text(folder / "good").substr(8, 20); // its data comes first
    data = before;
    data.replace(data.find(fax) + fax.size(), fax.size(), fax.size(), '\0');
    folder.file("bad.pdf", data);
    EXPECT_EQ(pdfassemble({"-outfile", output, "bad.pdf"}), 1);
    EXPECT_THAT(log, HasSubstr("damaged >bad.pdf<"));
}

// ---- other programs ----

TEST_F(pdfassemble_program, images_are_compressed_and_resampled_by_imagemagick)
{
    // %d is a pattern for numbers, [0] picks a frame and * is a wildcard. The file must
    // nevertheless be found under just this name, and the status is 0 only if it is.
    const std::string name = "100%d [0] page*"; // has a meaning to ImageMagick
    const tiff_kind side = {.channels = 3,
                            .photometric = PHOTOMETRIC_YCBCR,
                            .compression = COMPRESSION_JPEG,
                            .orientation = ORIENTATION_RIGHTTOP,
                            .mode = "w8"};
    // Among these are pictures that JPEG cannot hold as they are, such as 16 bits, alpha and Lab,
    // and names and orientation that the converter has to carry through. The codings expected
    // below follow the order of this table.
    const picture pictures[] = {
        jpeg_picture("jpeg", {}),
        tiff_picture("colours", {.channels = 3, .photometric = PHOTOMETRIC_RGB}),
        tiff_picture("fax", {.bits = 1, .photometric = WHITE, .compression = G4, .strip = 50}),
        tiff_picture("on its side", side),
        bmp_picture("bmp", {}),
        png_picture("png, grey", {PNG_COLOR_TYPE_GRAY}),
        png_picture("png, 16 bits", {PNG_COLOR_TYPE_RGB, 16}),
        png_picture("png, grey, 16 bits", {PNG_COLOR_TYPE_GRAY, 16}),
        png_picture("png, alpha", {PNG_COLOR_TYPE_RGBA}),
        jpeg_picture("jpeg, printing inks", {.channels = 4}),
        pnm_picture("P4"),
        tiff_picture("Lab", {.channels = 3, .photometric = PHOTOMETRIC_CIELAB}),
        {"behind a smaller copy",
         [](const std::string &path) {
             // The first image in the file is a small preview and the second, appended, is the
             // page. If the preview were taken, the sizes would not match and difference() would
             // return 1000.
             write_tiff(path, {.width = 9, .height = 6}, {.subfile = FILETYPE_REDUCEDIMAGE});
             write_tiff(path, PAGE, {.channels = 3, .photometric = PHOTOMETRIC_RGB, .mode = "a"});
         }},
    };
    // One coding for each picture, in page order. The third, a fax page, stays ccitt when it is
    // only compressed but becomes a lossless image when resampled, since that rebuilds its pixels.
    // The grey png, sixth, stays lossless in all three cases.
    const struct {
        words options;
        const char *codings; // as pdfimages names them
    } cases[] = {
        {{"-compr", "yes"}, "jpeg jpeg ccitt jpeg jpeg image jpeg image jpeg jpeg image jpeg jpeg "},
        {{"-compr", "off", "-resample", "200"},
         "jpeg jpeg image jpeg jpeg image jpeg image jpeg jpeg image jpeg jpeg "},
        {{"-resample", "100"}, "jpeg jpeg image jpeg jpeg image jpeg image jpeg jpeg image jpeg jpeg "},
    };
    std::filesystem::create_directory(folder / "info");
    words pages;
    for (const picture &row : pictures) {
        pages.push_back(name + row.name);
        row.write(folder / pages.back());
        folder.file("info/" + pages.back(), "version=2\nint image_ppi 200\n");
    }
    for (const auto &row : cases) {
        words arguments = {"-infos", "info", "-tmp-path", "work", "-outfile", output};
        arguments.insert(arguments.end(), row.options.begin(), row.options.end());
        arguments.insert(arguments.end(), pages.begin(), pages.end());
        ASSERT_EQ(pdfassemble(arguments), 0) << log;
        // The converter's intermediate files have to be gone after a success as well.
        EXPECT_TRUE(std::filesystem::is_empty(folder / "work"));
        run({"pdfimages", "-list", output});
        std::istringstream lines(log);
        std::string line, codings, width;
        while (std::getline(lines, line)) {
            std::istringstream columns(line);
            const words column(std::istream_iterator<std::string>(columns), {});
            // The columns are page, number, type, width and so on, with the encoding as the ninth.
            // The test on the type skips the heading and also the masks that belong to transparent
            // pictures, which would add codings that the table does not have.
            if (column.size() > 8 && column[2] == "image") {
                codings += column[8] + " ";
                width = column[3];
            }
        }
        EXPECT_EQ(codings, row.codings);
        // Only the last picture's width is kept. Going from 200 to 100 dots per inch halves 100
        // pixels to 50; the other cases leave them alone.
        EXPECT_EQ(width, row.options.back() == "100" ? "50" : "100");
        const words drawn = draw();
        // Halved pages are enlarged again when drawn at 200 dots per inch, so their size still
        // fits the source and the tolerance of 5 covers the blur.
        for (size_t i = 0; i < std::size(pictures); ++i)
            EXPECT_LE(difference(drawn.at(i), folder / pages[i]), 5) << pages[i] << row.options.back();
    }
}

TEST_F(pdfassemble_program, a_tool_is_the_given_one_else_the_one_beside_the_program)
{
    write_tiff(folder / "a.tif", PAGE, {});
    const std::string program = folder / "pdfassemble";
    // The program looks for its tool in the folder where it lies itself, so it is copied next to
    // the scripts instead of being run from its usual place.
    std::filesystem::copy_file(bin_path("pdfassemble"), program);
    // The scripts do nothing but fail, each with its own number. The number in the error message
    // then tells which of them ran: 7 for the one beside the program, 8 for the one given by the
    // option.
    for (int status : {7, 8}) {
        const std::string tool = folder.file(status == 7 ? "convert" : "other",
                                             "#!/bin/sh\nexit " + std::to_string(status) + "\n");
        std::filesystem::permissions(tool, std::filesystem::perms::owner_all);
    }
    EXPECT_EQ(run({program, "-compr", "on", "-outfile", output, "a.tif"}), 1);
    EXPECT_THAT(log, HasSubstr("ERROR compress 7 >a.tif<"));
    EXPECT_EQ(run({program, "-compr", "on", "-image-magick", "./other", "-outfile", output, "a.tif"}), 1);
    EXPECT_THAT(log, HasSubstr("ERROR compress 8 >a.tif<"));
}

// Adds a page and a fake Java to the fixture. Tests steer the script by creating empty files in
// the folder: fail, idle, greedy and empty each change what it does.
class pdfassemble_signing : public pdfassemble_program
{
protected:
    // Stands in for the Java runtime: notes what it gets and what it can see of its caller, and "signs".
    void SetUp() override
    {
        write_jpeg(folder / "a.jpg", PAGE);
        // The program hands its arguments over in a file named after an @, and the script refuses
        // to go on unless only the owner can read that file. The unpacked arguments are noted in
        // one file, both command lines in another. With -n in third place the input and output are
        // named by options; otherwise the output's name is derived from the input's, as the second
        // signer does it.
        folder.file("java", "#!/bin/sh\n"
                            "tr '\\0' ' ' </proc/$$/cmdline >seen\n"
                            "tr '\\0' ' ' </proc/$PPID/cmdline >>seen\n"
                            "file=${1#@}\n"
                            "[ $(stat -c %a $file) = 600 ] || exit 4\n"
                            "eval set -- $(cat $file)\n"
                            "printf '%s\\n' \"$@\" >arguments\n"
                            "[ -e fail ] && exit 3\n"
                            "[ -e idle ] && exit 0\n"
                            "case $3 in -n) in=$5 out=$7 ;; *) in=$3 out=$3..pdf ;; esac\n"
                            "cat $in >$out\n"
                            "[ -e greedy ] && rm $in\n"
                            "[ -e empty ] || echo signed >>$out\n");
        std::filesystem::permissions(folder / "java", std::filesystem::perms::owner_all);
    }
    // A complete command line with output and page, so tests can use it as it is or put further
    // options in front.
    const words portable = {"-portable-signer-active",
                            "1",
                            "-portable-signer-javaw-path",
                            "./java",
                            "-portable-signer",
                            "p.jar",
                            "-portable-signer-file",
                            "my key.p12",
                            "-portable-signer-passwd",
                            "s3cret",
                            "-outfile",
                            "o.pdf",
                            "a.jpg"};
};

TEST_F(pdfassemble_signing, portable_signer_signs_the_document_and_its_password_stays_secret)
{
    ASSERT_EQ(pdfassemble(portable), 0) << log;
    // Shows the path of the document: it is written unsigned to o.pdf.tmp, the signer makes
    // o.pdf.tmp..pdf from that, and only the signed file takes the name o.pdf.
    EXPECT_EQ(read_text(folder / "arguments"),
              "-jar\np.jar\n-n\n-t\no.pdf.tmp\n-o\no.pdf.tmp..pdf\n-s\nmy key.p12\n-p\ns3cret\n");
    EXPECT_TRUE(read_text(output).ends_with("signed\n"));
    EXPECT_FALSE(std::filesystem::exists(output + ".tmp"));
    EXPECT_THAT(log, Not(HasSubstr("s3cret")));
    // The script noted its caller's command line while signing. Finding the option's name proves
    // that the right process was read; without this, the absence of the password would mean
    // little.
    EXPECT_THAT(read_text(folder / "seen"), HasSubstr("-portable-signer-passwd")); // by every user
    EXPECT_THAT(read_text(folder / "seen"), Not(HasSubstr("s3cret")));

    folder.file("greedy", ""); // the signer takes the unsigned document away itself
    // The unsigned file is already gone when the program wants to remove it, and that must not
    // turn a success into an error.
    EXPECT_EQ(pdfassemble(portable), 0) << log;
    EXPECT_TRUE(read_text(output).ends_with("signed\n"));
}

TEST_F(pdfassemble_signing, jsign_pdf_comes_first_and_reads_its_parameter_file)
{
    // The program started below inherits this, so that the test and the program use the same
    // configuration folder and not the user's own.
    setenv("XDG_CONFIG_HOME", folder.path().c_str(), 1);
    auto settings = kvn_cfg_new((folder / "j.par").c_str(), LOCK_MODE_NONE);
    kvn_cfg_id_set_int(settings->root, "JSignPDF.jsign_pdf_active", 1);
    kvn_cfg_id_set_str(settings->root, "JSignPDF.jsign_pdf_javaw_path", "./java");
    kvn_cfg_id_set_str(settings->root, "JSignPDF.jsign_pdf", "j.jar");
    kvn_cfg_id_set_str(settings->root, "JSignPDF.jsign_pdf_file", "key.p12");
    // The password is stored encrypted, so the program has to decrypt it before it passes it on.
    // The plain text must be absent from the file, yet present in the noted arguments.
    kvn_cfg_id_set_crypt(settings->root, "JSignPDF.jsign_pdf_passwd", "s3cret");
    ASSERT_EQ(kvn_cfg_write(*settings), 0);
    EXPECT_THAT(read_text(folder / "j.par"), Not(HasSubstr("s3cret")));
    // Both signers are active on this command line. The script rewrites its notes at each call, so
    // finding j.jar in them shows that the other signer did not run afterwards.
    words arguments = {"-jsign-pdf-par-file", "j.par"};
    arguments.insert(arguments.end(), portable.begin(), portable.end());
    ASSERT_EQ(pdfassemble(arguments), 0) << log;
    EXPECT_EQ(read_text(folder / "arguments"),
              "-jar\nj.jar\no.pdf.tmp\n-kst\nPKCS12\n-ksf\nkey.p12\n-ksp\ns3cret\n--out-directory\n./\n"
              "--out-suffix\n.\n--visible-signature\n");
    EXPECT_TRUE(read_text(output).ends_with("signed\n"));
    EXPECT_THAT(log, Not(HasSubstr("s3cret")));

    // A parameter file that cannot be parsed has to stop the program, although the other signer is
    // still fully configured and could have been used instead.
    folder.file("j.par", "}{");
    EXPECT_EQ(pdfassemble(arguments), 1);
}

TEST_F(pdfassemble_signing, a_document_that_is_not_signed_is_kept_aside)
{
    // With a megabyte of old content, a shorter document written over it would be noticed even if
    // the rest of the file were left standing.
    const std::string before(1 << 20, 'x'); // larger than any that comes now
    folder.file("o.pdf", before);
    // Three ways to get no signature: the signer reports an error, it reports success but writes
    // nothing, or it merely copies the document. The last two have status 0, so the program has to
    // look at the result and cannot rely on the status.
    for (const char *how : {"fail", "idle", "empty"}) {
        folder.file(how, "");
        EXPECT_EQ(pdfassemble(portable), 1) << how;
        // The work is not lost: the unsigned document stays beside the output as a valid PDF, and
        // the old document keeps its name and content.
        EXPECT_EQ(run({"qpdf", "--check", output + ".tmp"}), 0) << how;
        EXPECT_EQ(read_text(output), before) << how;
        // The switch is removed so that the next round tests its own failure only.
        std::filesystem::remove(folder / how);
    }
}

TEST_F(pdfassemble_program, a_stop_leaves_no_half_files)
{
    write_tiff(folder / "a.tif", PAGE, {.channels = 3, .photometric = PHOTOMETRIC_RGB});
    // The script sends its caller the usual termination signal and then sleeps, so the program is
    // interrupted while it waits for the tool. The expected status is 1 and not the -1 that run()
    // gives for a killed process: the program has to catch the signal, tidy up and exit by itself.
    folder.file("slow", "#!/bin/sh\nkill $PPID\nsleep 60\n");
    std::filesystem::permissions(folder / "slow", std::filesystem::perms::owner_all);
    EXPECT_EQ(pdfassemble({"-compr", "on", "-image-magick", "./slow", "-tmp-path", "work", "-outfile", output,
                           "a.tif"}),
              1);
    EXPECT_TRUE(std::filesystem::is_empty(folder / "work"));
    EXPECT_FALSE(std::filesystem::exists(output + ".tmp"));
}
