/*
 * Calls the converter's main function with words as from a command line and checks its exit code,
 * its output text and the files it leaves. Every test runs inside a temporary folder made the
 * current directory, so bare file names do. Source pictures are drawn from a known page, and the
 * results are read back with the image loader or as an info file. Much of it is about failures,
 * after which a destination that was there before must still have its old content.
 */
#include "job/convert_image.h"

#include "config/kvn_cfg.h"
#include "foundation/checksum.h"
#include "image/clv_img_check.h"
#include "image/clv_img_load.h"
#include "image/img_files.h"
#include "image/magick_limits.h"
#include "platform/process.h"
#include "temp_folder.h"

#include <csignal>
#include <gmock/gmock.h>
#include <lcms2.h>
#include <sys/resource.h>

using testing::HasSubstr;
using words = std::vector<std::string>;

constexpr test_page PAGE = {.width = 300, .height = 200};

// The current directory and the limits of ImageMagick belong to the whole process, so tests of
// this class cannot run side by side in threads.
class convert_image : public testing::Test
{
protected:
    convert_image()
    {
        magick_limits();
        std::filesystem::current_path(folder.path());
    }
    // The destructor's body runs before the members are destroyed, so the process has left the
    // folder by the time temp_folder goes.
    ~convert_image() override { std::filesystem::current_path("/"); }

    int convert(const words &arguments)
    {
        // The captured text replaces that of the call before, so said always belongs to the last
        // conversion.
        testing::internal::CaptureStdout();
        const int result = main_convert_image(arg_cursor(arguments));
        said = testing::internal::GetCapturedStdout();
        return result;
    }
    // The info file as "name=value" lines, without the prefix.
    static std::string info(const char *path)
    {
        std::string lines;
        auto cfg = kvn_cfg_new(path, LOCK_MODE_NONE);
        kvn_cfg_foreach(cfg->root, [&](kvn_cfg_item &item) {
            // "P_dpi" becomes "dpi". A name without an underscore stays whole: find() gives npos,
            // and adding 1 to it wraps round to 0.
            const size_t prefix = item.name().find('_') + 1;
            lines += item.name().substr(prefix) + "=";
            if (auto text = std::get_if<std::string>(&item.value))
                lines += *text;
            else if (auto number = std::get_if<int32_t>(&item.value))
                lines += std::to_string(*number);
            else if (auto size = std::get_if<int64_t>(&item.value))
                lines += std::to_string(*size);
            lines += "\n";
        });
        return lines;
    }

    temp_folder folder;
    std::string said;
};

// Debian's ImageMagick knows "Arial" only by Ghostscript's fonts, and writes nothing without them.
TEST_F(convert_image, a_text_finds_a_font_on_every_machine)
{
    // The log file has no folder in its name and so lands in the temporary one, which is the
    // current directory here.
    const process_result listed =
        process_run({"convert", "-list", "font"}, {.directory = "", .log_file = "fonts"});
    ASSERT_TRUE(listed.ok());
    EXPECT_THAT(read_text("fonts"), HasSubstr("family: Sans Serif"));
}

TEST_F(convert_image, resampling_goes_by_the_dots_per_inch_of_every_format)
{
    // All four are meant to be 300 dots per inch: 118.11 per centimetre times 2.54 is 300, and the
    // 118 of the JPEG file gives 299.7, which must be rounded. Density unit 0 means that the file
    // states no resolution. From 300 to 100 the page shrinks to a third, 300 by 200 to 100 by 67.
    write_tiff("inch.tif", PAGE, {.dots = 300});
    write_tiff("cm.tif", PAGE, {.dots = 118.11, .unit = RESUNIT_CENTIMETER});
    write_jpeg("cm.jpg", PAGE, {.density_unit = 2, .density = 118});
    write_jpeg("unknown.jpg", PAGE, {.density_unit = 0, .density = 1}); // counts as 300
    for (const char *file : {"inch.tif", "cm.tif", "cm.jpg", "unknown.jpg"}) {
        ASSERT_EQ(convert({file, "out.tif", "-resample", "100"}), 0) << said;
        const clv_img_header header = clv_img_check_get_wh("out.tif");
        EXPECT_EQ(std::tuple(header.width, header.height, header.x_dpi), std::tuple(100, 67, 100)) << file;
    }
    // PNG counts in dots per metre, so 200 per inch is stored as 7874. The outputs must say 200
    // again and not the number per metre.
    write_png("metre.png", PAGE);
    for (const char *out : {"out.jpg", "out.tif", "out.png"}) { // as large as before on paper
        ASSERT_EQ(convert({"metre.png", out}), 0) << said;
        EXPECT_EQ(clv_img_check_get_wh(out).x_dpi, 200) << out;
    }
}

TEST_F(convert_image, a_converted_page_looks_the_same)
{
    write_png("in.png", PAGE);
    for (const char *file : {"out.tif", "out.bmp", "out.ppm", "out.PNG", "out"}) { // the last as it came
        ASSERT_EQ(convert({"in.png", file}), 0) << said;
        const auto page = clv_load_image(file).image;
        ASSERT_TRUE(page) << file;
        // Every seventh pixel in both directions has to match exactly, which is possible because
        // none of these formats loses anything. The file without an extension keeps the format of
        // its source.
        for (int y = 0; y < PAGE.height; y += 7)
            for (int x = 0; x < PAGE.width; x += 7) {
                const uint8_t *pixel = page->row(y) + 3 * x;
                const rgb wanted = PAGE.color(x, y);
                ASSERT_EQ(std::tuple(pixel[0], pixel[1], pixel[2]),
                          std::tuple(wanted.red, wanted.green, wanted.blue))
                    << file << " " << x << " " << y;
            }
    }
}

TEST_F(convert_image, no_page_gets_lost)
{
    write_tiff("two.tif", PAGE);
    write_tiff("two.tif", {.width = 40, .height = 30}, {.mode = "a"});
    ASSERT_EQ(convert({"two.tif", "out.tif"}), 0) << said;
    EXPECT_EQ(TIFFNumberOfDirectories(clv_TIFFOpen("out.tif", "r").get()), 2);
    // A format for one page refuses the document as a whole instead of storing the first page, and
    // no output file is begun.
    EXPECT_EQ(convert({"two.tif", "out.png"}), 1);
    EXPECT_THAT(said, HasSubstr("png files hold one page, not 2"));
    EXPECT_FALSE(std::filesystem::exists("out.png"));

    // A reduced image is a thumbnail and not a page, so the file counts as one page and may become
    // a PNG file.
    write_tiff("two.tif", PAGE);
    write_tiff("two.tif", {.width = 40, .height = 30}, {.mode = "a", .subfile = FILETYPE_REDUCEDIMAGE});
    EXPECT_EQ(convert({"two.tif", "out.png"}), 0) << said;
    EXPECT_EQ(clv_img_check_get_wh("out.png").width, PAGE.width);

    // With the thumbnail in front, taking simply the first directory would give a picture 40
    // pixels wide. Both the conversion and the info file have to find the real page.
    write_tiff("two.tif", {.width = 40, .height = 30}, {.subfile = FILETYPE_REDUCEDIMAGE});
    write_tiff("two.tif", PAGE, {.mode = "a"});
    EXPECT_EQ(convert({"two.tif", "out.png"}), 0) << said;
    EXPECT_EQ(clv_img_check_get_wh("out.png").width, PAGE.width);
    EXPECT_EQ(convert({"two.tif", "-info", "-custom-info-file", "i"}), 0) << said;
    EXPECT_THAT(info("i"), HasSubstr("image_width=" + std::to_string(PAGE.width)));
}

// All pages of a long document at once would take all memory.
TEST_F(convert_image, a_document_is_described_by_its_first_page_alone)
{
    write_tiff("two.tif", PAGE);
    // The size of the file with one page is the offset at which the appended page begins. Twenty
    // bytes from there are overwritten with zeros, which spoils the compressed data of the second
    // page only. If that page were decoded, the call would fail.
    const size_t second = std::filesystem::file_size("two.tif");
    write_tiff("two.tif", {.width = 40, .height = 30}, {.compression = COMPRESSION_LZW, .mode = "a"});
    folder.file("two.tif", read_text("two.tif").replace(second, 20, 20, '\0'));
    ASSERT_EQ(convert({"two.tif", "-info", "-custom-info-file", "i"}), 0) << said;
    EXPECT_THAT(info("i"), HasSubstr("image_width=300\n"));
}

// Names that ImageMagick takes for formats, lists of files, page numbers or options.
TEST_F(convert_image, every_file_name_is_only_a_name)
{
    for (const char *name : {"png:a.png", "@a.png", "a%d.png", "a.png[0]", "msl:a", "-a.png", "*.png"}) {
        write_png(name, PAGE);
        // The output name has a number pattern of its own, "%03d", which must end up in the file
        // name as it stands.
        const std::string out = std::string(name) + "%03d.jpg";
        ASSERT_EQ(convert({name, out}), 0) << said;
        EXPECT_EQ(clv_img_check_get_wh(out.c_str()).width, 300) << name;
    }
}

TEST_F(convert_image, what_is_no_whole_picture_fails_and_leaves_the_destination)
{
    write_jpeg("a.jpg", PAGE);
    write_png("a.png", PAGE);
    // The destination exists before each attempt, so every failure below can be seen to leave it
    // alone.
    folder.file("out.png", "old");
    folder.file("cut.jpg", read_text("a.jpg").substr(0, 3000));
    folder.file("cut.png", read_text("a.png").substr(0, 500));
    // This file and the next are drawings in text form under a PNG name, and both refer to a.png.
    // That file exists, so they cannot fail merely for want of it.
    folder.file("script.png", "<?xml version='1.0'?><svg width='9' height='9'><image href='a.png'/></svg>");
    folder.file("drawing.png", "push graphic-context\nimage over 0,0 0,0 'a.png'\npop graphic-context\n");
    folder.file("empty.png", "");
    write_tiff("lab.tif", {}, {.channels = 3, .bits = 32, .photometric = PHOTOMETRIC_CIELAB});
    {
        // The samples are declared to be floating point numbers after the file was written, which
        // gives a Lab picture in a form that the converter has to refuse by name.
        const clv_tiff fractions = clv_TIFFOpen("lab.tif", "r+");
        TIFFSetField(fractions.get(), TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_IEEEFP);
        TIFFRewriteDirectory(fractions.get());
    }
    for (const char *file :
         {"cut.jpg", "cut.png", "script.png", "drawing.png", "empty.png", "none.png", "lab.tif"}) {
        EXPECT_EQ(convert({file, "out.png"}), 1) << file;
        EXPECT_THAT(said, HasSubstr(file));
        EXPECT_EQ(read_text("out.png"), "old");
    }
    EXPECT_EQ(convert({"a.png", "out.x"}), 1); // not a window either
}

TEST_F(convert_image, a_full_disk_leaves_the_destination)
{
    write_png("a.png", PAGE);
    // Writing past the size limit raises this signal, which would end the process. Once it is
    // ignored, the write fails with an error as on a full disk.
    signal(SIGXFSZ, SIG_IGN);
    for (const char *file : {"out.tif", "out.jpg", "out.png", "out.bmp", "out.jp2", "out.gif", "out.ppm"})
        for (rlim_t most : {100, 1000}) {
            folder.file(file, "old");
            // Only the soft limit is lowered. The hard one stays unlimited, since an ordinary
            // process could not raise it again.
            const rlimit few = {most, RLIM_INFINITY}, all = {RLIM_INFINITY, RLIM_INFINITY};
            setrlimit(RLIMIT_FSIZE, &few);
            const int result = convert({"a.png", file});
            // The limit goes before anything else is written or checked. While it holds, it also
            // applies to the file in which gtest captures the output, so said may be cut short and
            // is not looked at.
            setrlimit(RLIMIT_FSIZE, &all);
            EXPECT_EQ(result, 1) << file;
            EXPECT_EQ(read_text(file), "old") << file;
        }
}

TEST_F(convert_image, wide_scans_are_converted)
{
    // The width is beyond the 16KP that ImageMagick's policy files commonly allow, while the
    // bitmap with one bit a pixel stays small.
    write_pnm("wide.pbm", {.width = 20000, .height = 50}, "P4");
    ASSERT_EQ(convert({"wide.pbm", "wide.tif"}), 0) << said;
    EXPECT_EQ(clv_img_check_get_wh("wide.tif").width, 20000);
}

TEST_F(convert_image, a_watermark_shows_through_in_the_middle)
{
    folder.file("white.ppm", "P6 5 5 255\n" + std::string(75, '\xFF'));
    folder.file("black.ppm", "P6 1 1 255\n" + std::string(3, '\0'));
    ASSERT_EQ(convert({"white.ppm", "-watermark", "black.ppm", "-watermark-opacity", "30", "out.ppm"}), 0)
        << said;
    const auto page = clv_load_image("out.ppm").image;
    // Black at 30 percent over white leaves 70 percent of 255, about 178. The watermark is a
    // single pixel, so of the five columns only number 2 changes and its neighbour stays white.
    EXPECT_NEAR(page->row(2)[2 * 3], 255 * 0.7, 1);
    EXPECT_EQ(page->row(2)[1 * 3], 255);

    write_tiff("ink.tif", PAGE, {.channels = 4, .photometric = PHOTOMETRIC_SEPARATED});
    ASSERT_EQ(convert({"ink.tif", "-watermark", "white.ppm", "-watermark-opacity", "100", "out.tif"}), 0);
    // In CMYK the value 255 means full ink. White has to be converted to the colours of the page
    // first, or the mark would come out dark.
    EXPECT_EQ(clv_load_image("out.tif").image->row(PAGE.height / 2)[PAGE.width / 2 * 3], 255);
}

TEST_F(convert_image, an_info_file_describes_the_picture)
{
    write_tiff("g.tif", PAGE, {.compression = COMPRESSION_LZW, .dots = 200});
    // The info file already has entries. A foreign one stays, and one with the same name gets its
    // new value in its old place; the remaining entries are added behind them.
    folder.file("i", "int Other 5\nstring P_dpi \"old\"\n");
    ASSERT_EQ(convert({"-info", "g.tif", "-prefix", "P", "-custom-info-file", "i", "-image-name", "a \"b\"",
                       "-checksum", "sha256"}),
              0)
        << said;
    // The expected text also fixes the order of the entries. The quotes in the image name have to
    // survive writing and reading, and the algorithm given in small letters is recorded in
    // capitals.
    EXPECT_EQ(info("i"),
              "Other=5\ndpi=200\nprefix=P\nname=a \"b\"\ncolorspace=GRAY\nbits_per_channels=8\n"
              "samples_per_pixel=1\nformat=TIFF\next=tif\ndpi_unit=inch\ndpi_x=200\ndpi_y=200\n"
              "image_height=200\nimage_width=300\nimage_size=" +
                  std::to_string(std::filesystem::file_size("g.tif")) +
                  "\ncompression=LZW\ncompr_quality=0\nbits_per_sample=8\nendian=LSB\norientation=1\n"
                  "photometric_interpretation=2\nchecksum_algorithm=SHA256\nchecksum=" +
                  clv_sha256sum("g.tif") + "\n");

    // With no black in it, that channel needs no more than one bit.
    write_tiff("cmyk.tif", PAGE, {.channels = 4, .photometric = PHOTOMETRIC_SEPARATED});
    // The folders of the info file do not exist yet, so they have to be made.
    ASSERT_EQ(convert({"-info", "cmyk.tif", "-custom-info-file", "new/folder/i"}), 0) << said;
    const std::string cmyk = info("new/folder/i");
    EXPECT_THAT(cmyk, HasSubstr("colorspace=CMYK\nbits_per_channels=8 8 8 1\nsamples_per_pixel=4\n"));
    EXPECT_THAT(cmyk, HasSubstr("checksum_algorithm=none\nchecksum=0\n"));

    write_png("g.png", PAGE); // counts per metre
    ASSERT_EQ(convert({"-info", "g.png", "-custom-info-file", "i"}), 0) << said;
    EXPECT_THAT(info("i"), HasSubstr("dpi_unit=inch\ndpi_x=200\ndpi_y=200\n"));
}

TEST_F(convert_image, a_checksum_file_names_the_output)
{
    std::filesystem::create_directory("a");
    // These four letters are no picture, so the checksum is taken from the bytes of the file
    // without decoding it.
    folder.file("a/b.tif", "page");
    ASSERT_EQ(convert({"-checksum-only", "SHA256", "-checksum-file", "on", "a/b.tif"}), 0) << said;
    // The line has the form that sha256sum checks, with the name alone and no folder, because the
    // checksum file lies next to the page.
    EXPECT_EQ(read_text("a/b.tif.sha256"), clv_sha256sum("a/b.tif") + " *b.tif");
    // A page is described before it is copied to a place that may not be there yet.
    ASSERT_EQ(convert({"-checksum-only", "MD5", "-checksum-file", "on", "a/b.tif", "new/c.tif"}), 0) << said;
    // The sum comes from the source, but the name and the folder are those of the destination.
    EXPECT_EQ(read_text("new/c.tif.md5"), clv_md5sum("a/b.tif") + " *c.tif");

    EXPECT_EQ(convert({"-checksum-only", "MD5", "-checksum-file", "on", "a"}), 1); // cannot be read
    EXPECT_FALSE(std::filesystem::exists("a.md5"));
    ASSERT_EQ(convert({"-checksum-only", "none", "-custom-info-file", "i", "a/b.tif"}), 0);
    EXPECT_EQ(info("i"), "checksum_algorithm=none\nchecksum=0\n");

    write_png("a.png", PAGE);
    ASSERT_EQ(convert({"a.png", "a.tif", "-checksum", "SHA512", "-checksum-file", "ON"}), 0) << said;
    // After a conversion the sum is that of the new file and not of the source. It is also
    // printed.
    EXPECT_EQ(read_text("a.tif.sha512"), clv_sha512sum("a.tif") + " *a.tif");
    EXPECT_THAT(said, HasSubstr(clv_sha512sum("a.tif")));
}

TEST_F(convert_image, a_page_is_upright_whatever_format_it_gets)
{
    for (const int orientation : {2, 3, 4, 5, 6, 7, 8}) {
        // The same page is stored three ways, as RGB, as JPEG data in a TIFF file and as a JPEG
        // file. For libtiff, "wb" means big-endian, while "w8l" means BigTIFF in little-endian
        // order, so both kinds of file take turns with the orientation.
        const tiff_kind plain = {.channels = 3, .photometric = PHOTOMETRIC_RGB, .orientation = orientation};
        tiff_kind jpeg = plain;
        jpeg.photometric = PHOTOMETRIC_YCBCR;
        jpeg.compression = COMPRESSION_JPEG;
        jpeg.mode = orientation % 2 ? "wb" : "w8l";
        write_tiff("plain", PAGE, plain);
        write_tiff("jpeg", PAGE, jpeg);
        write_jpeg("camera", PAGE, {.orientation = orientation});
        // The plain TIFF file as the loader shows it is the measure for all nine outputs.
        const auto seen = clv_load_image("plain").image;
        for (const char *name : {"plain", "jpeg", "camera"})
            for (const std::string out : {"out.png", "out.tif", "out.jpg"}) {
                SCOPED_TRACE(std::string(name) + std::to_string(orientation) + out);
                ASSERT_EQ(convert({name, out}), 0) << said;
                EXPECT_EQ(clv_img_check_get_wh(out.c_str()).orientation, 1);
                const auto page = clv_load_image(out.c_str()).image;
                ASSERT_EQ(page->width, seen->width);
                // Four points, each a fifth away from the edges, tell turned and mirrored pages
                // apart. The tolerance is for JPEG, which does not keep values exactly.
                for (const int x : {seen->width / 5, seen->width * 4 / 5})
                    for (const int y : {seen->height / 5, seen->height * 4 / 5})
                        EXPECT_NEAR(page->row(y)[3 * x], seen->row(y)[3 * x], 12);
            }
    }
}

TEST_F(convert_image, colours_stay_what_they_are)
{
    const std::string own = swapping_profile();
    // The profile exchanges colours, so a picture whose profile is dropped without converting the
    // pixels looks plainly different. PPM, for one, has no room for a profile.
    write_jpeg("in.jpg", PAGE, {.profile = own});
    folder.file("black.ppm", "P6 1 1 255\n" + std::string(3, '\0'));
    const auto seen = clv_load_image("in.jpg").image;
    for (const words &options : {words{"out.png"},
                                 {"out.jpg"},
                                 {"out.tif"},
                                 {"out.bmp"},
                                 {"out.ppm"},
                                 {"out.tif", "-watermark", "black.ppm"}}) {
        ASSERT_EQ(convert([&] {
                      // The first word of the options is the output file, which the check below
                      // loads; the source is put in front of them.
                      words all = {"in.jpg"};
                      all.insert(all.end(), options.begin(), options.end());
                      return all;
                  }()),
                  0)
            << said;
        const auto page = clv_load_image(options[0].c_str()).image;
        // The point at 280, 90 is far from the middle, so the watermark of one pixel does not
        // touch it.
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(page->row(90)[3 * 280 + i], seen->row(90)[3 * 280 + i], 6) << options[0] << i;
    }
}

TEST_F(convert_image, lab_colours_are_seen_by_the_light_they_are_meant_for)
{
    write_tiff("lab.tif", {.width = 99}, {.channels = 3, .photometric = PHOTOMETRIC_CIELAB});
    const auto seen = clv_load_image("lab.tif").image;
    for (const char *out : {"out.png", "out.tif"}) {
        ASSERT_EQ(convert({"lab.tif", out}), 0) << said;
        const auto page = clv_load_image(out).image;
        EXPECT_EQ(page->x_resolution, 200);
        // 99 pixels with three channels are 297 values, and all must be equal because PNG and TIFF
        // lose nothing here.
        for (int i = 0; i < 297; ++i)
            ASSERT_EQ(page->row(30)[i], seen->row(30)[i]) << out << i;
    }
}

TEST_F(convert_image, what_shines_through_is_white_paper)
{
    // An alpha of 51 is a fifth of 255. Black over white paper then gives 255 - 51 = 204, while
    // dropping the alpha channel would leave plain black.
    write_png("in.png", {.alpha = 51}, {.color_type = PNG_COLOR_TYPE_RGB_ALPHA});
    for (const char *out : {"out.jpg", "out.bmp", "out.ppm", "out.tif"}) {
        ASSERT_EQ(convert({"in.png", out}), 0) << said;
        EXPECT_NEAR(clv_load_image(out).image->row(59)[0], 204, 6) << out; // a fifth of black
    }
}

TEST_F(convert_image, an_info_file_describes_the_colour_profile)
{
    // Little CMS makes the profile, so its description is known without a file kept beside the
    // tests.
    cmsHPROFILE profile = cmsCreate_sRGBProfile();
    cmsSaveProfileToFile(profile, "s.icc");
    cmsCloseProfile(profile);
    ASSERT_EQ(convert({"-profile-info", "s.icc", "-custom-info-file", "i"}), 0) << said;
    EXPECT_THAT(info("i"), HasSubstr("profile_description=sRGB built-in\n"));
    EXPECT_THAT(info("i"), HasSubstr("profile_version=4."));
    // OFF empties all five entries. The info file still has those of the call before, so they must
    // be overwritten and not merely left out.
    ASSERT_EQ(convert({"-profile-info", "OFF", "-custom-info-file", "i"}), 0) << said;
    EXPECT_EQ(info("i"), "profile_description=\nprofile_manufacturer=\nprofile_model=\nprofile_copyright=\n"
                         "profile_version=\n");
    EXPECT_EQ(convert({"-profile-info", "none.icc", "-custom-info-file", "i"}), 1);
    EXPECT_EQ(convert({"-profile-info", "s.icc"}), 1);
}

TEST_F(convert_image, wrong_arguments_are_named)
{
    // The source is a real picture, so the calls below fail for their arguments and not for want
    // of a file.
    write_png("a", PAGE);
    // The messages are compared letter by letter, including their spelling and numbers, so a
    // change to the program's texts has to be made here too.
    const struct {
        words arguments;
        const char *said;
    } CASES[] = {
        {{}, "ERORR(1233) Missing in or out files 0\n"},
        {{"a"}, "ERORR(1233) Missing in or out files 1\n"},
        {{"a", "b", "c"}, "ERORR(1176) ARG_NOT_FOUND(2) >c<\n"},
        {{"a", "-prefix"}, "ERORR(1071) get string\n"},
        {{"a", "b", "-resample", "x"}, "ERORR(1079) get integer\n"},
        {{"a", "-checksum"}, "ERORR(1105) get string\n"},
        {{"a", "b", "-watermark", ""}, "ERORR(1087) get string\n"},
        {{"a", ""}, "ERROR no option or file ><\n"},
        {{"a", "b", "-resmaple", "5"}, "ERROR no option or file >-resmaple<\n"},
    };
    for (const auto &row : CASES) {
        EXPECT_EQ(convert(row.arguments), 1);
        // The usage text has to follow directly after the message.
        EXPECT_THAT(said, HasSubstr(std::string(row.said) + "kvn-convert infile"));
    }
    // An unknown algorithm, a switch other than on or off, a checksum file without a checksum and
    // an opacity without a watermark are all refused.
    for (const words &misspelt : {words{"-checksum", "SHA-256"},
                                  {"-checksum", "MD5", "-checksum-file", "yes"},
                                  {"-checksum-file", "on"},
                                  {"-watermark-opacity", "300"}}) {
        words arguments = {"a", "b"};
        arguments.insert(arguments.end(), misspelt.begin(), misspelt.end());
        EXPECT_EQ(convert(arguments), 1);
        EXPECT_THAT(said, HasSubstr("ERROR")) << misspelt[0];
    }
    // All arguments are checked before any output is written, so none of the failed calls has left
    // a file.
    EXPECT_FALSE(std::filesystem::exists("b"));
    EXPECT_EQ(convert({"-help"}), 0);
}
