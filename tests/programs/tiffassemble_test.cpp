/*
 * Runs tiffassemble, and in places pdfassemble and kvn-convert, on small pages in a temporary
 * folder and checks exit status, messages and files. The fixture lays out a job with two pages;
 * run() starts the program inside that folder and leaves its output in said. Several tests feed
 * the file built by one run into the next, so their steps depend on the order. The refusals matter
 * as much as the results: input files and existing output have to be unchanged after them.
 */
#include "bin_path.h"
#include "config/kvn_cfg.h"
#include "image/clv_img_check.h"
#include "image/img_files.h"
#include "platform/process.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using words = std::vector<std::string>;

namespace
{

// A job with the pages 1 and 2, as finalizing leaves it to the program.
class tiffassemble_program : public testing::Test
{
protected:
    tiffassemble_program()
    {
        // Parents stand before their children, as create_directory makes a single level.
        for (const char *name : {"job", "job/images", "tmp", "tmp/info"})
            std::filesystem::create_directory(folder / name);
        for (const char *name : {"1", "2"})
            write_tiff(folder / "job/images/" + name, {}, {.bits = 1, .photometric = PHOTOMETRIC_MINISWHITE});
    }

    // Returns the exit status, or -1 if the program did not exit by itself, a value that no exit
    // status can have. Relative names in the arguments count from the test's folder.
    int run(words arguments)
    {
        arguments.insert(arguments.begin(), bin_path("tiffassemble"));
        // Without this, the text of an earlier run could be taken for that of this one.
        std::filesystem::remove(folder / "output");
        const process_result result = process_run(arguments, {folder.path(), folder / "output"});
        said = read_text(folder / "output");
        return result.end == process_end::exited ? result.status : -1;
    }

    const temp_folder folder;
    // Output of the last run(). Tests that call process_run themselves read the file "output"
    // instead.
    std::string said;
};

TEST_F(tiffassemble_program, builds_the_document_of_a_job)
{
    folder.file("tmp/info/multi-page.xmp", "<x:xmpmeta/>");
    auto texts = kvn_cfg_new((folder / "tmp/info/multi-page.tag").c_str(), LOCK_MODE_NONE);
    kvn_cfg_id_set_str(texts->root, "TagMake", "The maker");
    ASSERT_EQ(kvn_cfg_write(*texts), 0);
    // The names are looked up in different places: the pages 1 and 2 in the images of the job
    // given by -D, the two multi-page files in the info folder below -d. The folder "out" does not
    // exist beforehand, so the program has to create it.
    ASSERT_EQ(run({"-u", "tmp/7", "-X", "multi-page.xmp", "-I", "multi-page.tag", "-D", "job", "-d", "tmp",
                   "-T", "2", "-S", "status", "1", "2", "out/a b.tif"}),
              0)
        << said;
    // The total is the 2 from -T; one line is written before the pages and one after them.
    EXPECT_EQ(read_text(folder / "status"), "pos=0 total=2\npos=2 total=2\n");
    const clv_tiff tiff = clv_TIFFOpen((folder / "out/a b.tif").c_str(), "r");
    ASSERT_TRUE(tiff);
    EXPECT_EQ(TIFFNumberOfDirectories(tiff.get()), 2);
    const char *text = "";
    uint32_t size = 0;
    TIFFGetField(tiff.get(), TIFFTAG_MAKE, &text);
    EXPECT_STREQ(text, "The maker");
    // The packet comes with a length and need not end in a zero byte, so the text is built from
    // both.
    TIFFGetField(tiff.get(), TIFFTAG_XMLPACKET, &size, &text);
    EXPECT_EQ(std::string(text, size), "<x:xmpmeta/>");
}

TEST_F(tiffassemble_program, tells_how_many_pages_of_a_file_stay_out)
{
    // Builds the input for the next runs: a file of three pages, of which one is taken and 2 stay
    // out.
    ASSERT_EQ(run({"job/images/1", "job/images/2", "job/images/1", "three.tif"}), 0) << said;
    ASSERT_EQ(run({"three.tif", "o.tif"}), 0);
    EXPECT_THAT(said, HasSubstr("the first page of >three.tif< is taken, 2 stay out"));
    process_run({bin_path("pdfassemble"), "-outfile", "o.pdf", "three.tif"},
                {folder.path(), folder / "output"});
    EXPECT_THAT(read_text(folder / "output"),
                HasSubstr("pdfassemble: WARNING: the first page of >three.tif<"));

    write_tiff(folder / "three.tif", {});
    write_tiff(folder / "three.tif", {.width = 9}, {.mode = "a", .subfile = FILETYPE_REDUCEDIMAGE});
    ASSERT_EQ(run({"three.tif", "o.tif"}), 0);
    EXPECT_THAT(said, testing::Not(HasSubstr("WARNING"))) << "it is only a smaller copy";
    // Now the smaller copy comes first. The width at the end shows that the page was taken and not
    // the copy, which is 9 wide.
    write_tiff(folder / "three.tif", {.width = 9}, {.subfile = FILETYPE_REDUCEDIMAGE});
    write_tiff(folder / "three.tif", {}, {.mode = "a"});
    ASSERT_EQ(run({"three.tif", "o.tif"}), 0);
    EXPECT_THAT(said, testing::Not(HasSubstr("WARNING")));
    EXPECT_EQ(clv_img_check_get_wh((folder / "o.tif").c_str()).width, test_page().width);
}

TEST_F(tiffassemble_program, a_smaller_copy_is_not_taken_for_a_page_that_cannot_be_found)
{
    const std::string file = folder / "camera.tif";
    write_tiff(file, {}, {.subfile = FILETYPE_REDUCEDIMAGE});
    {
        // The block closes the file, so that the changed directory is complete before a program
        // opens it.
        const clv_tiff tiff(TIFFOpen(file.c_str(), "r+"));
        const uint64_t place = 8; // of the page itself
        TIFFSetField(tiff.get(), TIFFTAG_SUBIFD, 1, &place);
        ASSERT_TRUE(TIFFRewriteDirectory(tiff.get()));
    }
    // The same status as for an input file that does not exist; the two programs below report 1.
    EXPECT_EQ(run({"camera.tif", "o.tif"}), 3);
    for (const words &command :
         {words{"pdfassemble", "-outfile", "o.pdf", "camera.tif"}, {"kvn-convert", "camera.tif", "o.png"}}) {
        words arguments = command;
        arguments[0] = bin_path(command[0]);
        EXPECT_EQ(process_run(arguments, {folder.path(), folder / "output"}).status, 1) << command[0];
    }
}

TEST_F(tiffassemble_program, a_file_of_several_pages_is_not_replaced_by_its_first)
{
    ASSERT_EQ(run({"job/images/1", "job/images/2", "three.tif"}), 0) << said;
    const std::string before = read_text(folder / "three.tif");
    // The target is relative and counts from the folder of the link.
    std::filesystem::create_symlink("three.tif", folder / "link.tif");
    // The output is also an input: as a later argument, through a link, and with -o.
    for (const words &line : {words{"three.tif", "job/images/1", "three.tif"},
                              {"link.tif", "three.tif"},
                              {"-o", "8", "three.tif", "three.tif"}}) {
        EXPECT_NE(run(line), 0);
        EXPECT_THAT(said, HasSubstr("would be lost"));
        // Compared with EXPECT_TRUE, so a failure does not print two binary files.
        EXPECT_TRUE(read_text(folder / "three.tif") == before);
    }
    EXPECT_EQ(run({"-a", "job/images/1", "three.tif"}), 0) << said; // all are still there
}

TEST_F(tiffassemble_program, a_page_that_is_named_in_place_of_the_document_stays)
{
    // tiffassemble takes the last name as its output, here 3.jpg, while pdfassemble takes the one
    // after -outfile, here 1.jpg. Forgetting the document's name thus puts a page in its place.
    const words pages = {"1.jpg", "2.jpg", "3.jpg"};
    for (const std::string &page : pages)
        write_jpeg(folder / page, {});
    write_tiff(folder / "4.tif", {});
    const std::string jpeg = read_text(folder / "1.jpg"), tiff = read_text(folder / "4.tif");
    const auto pdfassemble = [&](words arguments) {
        arguments.insert(arguments.begin(), {bin_path("pdfassemble"), "-outfile"});
        return process_run(arguments, {folder.path(), folder / "output"}).status;
    };
    EXPECT_EQ(run(pages), 2);
    EXPECT_THAT(said, HasSubstr("the output is a page >3.jpg<"));
    EXPECT_EQ(pdfassemble(pages), 1);
    EXPECT_THAT(read_text(folder / "output"), HasSubstr("the outfile is a page >1.jpg<"));
    EXPECT_EQ(pdfassemble({"4.tif", "1.jpg"}), 1);
    // The three files were written alike, so one copy of the content serves for all.
    for (const std::string &page : pages)
        EXPECT_TRUE(read_text(folder / page) == jpeg) << page;
    EXPECT_TRUE(read_text(folder / "4.tif") == tiff);
}

TEST_F(tiffassemble_program, reads_its_command_line_from_a_file)
{
    // The file begins with the program's name, like a real command line. It also tries a comment,
    // a line break between arguments and a quoted name.
    folder.file("line", "tiffassemble -c g3:2d:fill # as the archive wants it\n\"job/images/1\" o.tif\n");
    ASSERT_EQ(run({"--cmd-line-file", "line"}), 0) << said;
    const clv_tiff tiff = clv_TIFFOpen((folder / "o.tif").c_str(), "r");
    uint32_t options = 0;
    TIFFGetField(tiff.get(), TIFFTAG_GROUP3OPTIONS, &options);
    // The sum of two libtiff flags: 1 for two-dimensional coding (2d) and 4 for fill bits (fill).
    EXPECT_EQ(options, 5u);
    EXPECT_EQ(run({"--cmd-line-file", "none"}), 1);
    EXPECT_THAT(said, HasSubstr("ERROR: open InputFile >none<"));
}

TEST_F(tiffassemble_program, explains_itself_when_misused)
{
    // Each line is refused with status 1 and the usage text. No file "a" exists, and a missing
    // page would give 3, so the 1 shows that the command line is checked before the pages are
    // opened.
    const words lines[] = {{},
                           {"job/images/1"},
                           {"-c", "gif", "a", "b"},
                           {"-c", "jpeg:x", "a", "b"},
                           {"-c", "jpeg:101", "a", "b"},
                           {"-c", "lzwx", "a", "b"},
                           {"-r", "12x", "a", "b"},
                           {"-w", "", "a", "b"},
                           {"-T", "many", "a", "b"},
                           {"-o", "-8", "a", "b"},
                           {"-p", "x", "a", "b"},
                           {"-,x", "a", "b"},
                           {"-q", "a", "b"}};
    // An existing output, to show that a refused command leaves it as it was.
    folder.file("b", "before");
    for (const words &line : lines) {
        EXPECT_EQ(run(line), 1) << testing::PrintToString(line);
        EXPECT_THAT(said, HasSubstr("usage: tiffassemble"));
        EXPECT_THAT(said, HasSubstr("tiffassemble: ERROR: "));
        EXPECT_EQ(read_text(folder / "b"), "before");
    }
    // From here on the status tells the kinds of failure apart: 2 for a repeated -b or an empty
    // output name, 11 for a settings file that is really an image, 1 for a missing -X or -I file,
    // 3 for a missing page.
    EXPECT_EQ(run({"-b", "a", "-b", "a", "a", "b"}), 2);
    EXPECT_EQ(run({"-I", "job/images/1", "job/images/1", "b"}), 11); // no settings file
    for (const char *file : {"-X", "-I"})
        EXPECT_EQ(run({file, "none", "job/images/1", "b"}), 1);
    EXPECT_EQ(run({"job/images/1", ""}), 2);
    EXPECT_EQ(run({"none", "b"}), 3);
    EXPECT_THAT(said, HasSubstr("No such file"));
    EXPECT_EQ(read_text(folder / "b"), "before");
}

} // namespace
