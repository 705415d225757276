/*
 * Runs kvn-copy on small files in a temporary folder and checks the bytes it writes, its exit
 * status and its messages. The fixture makes a page and a packet, copy() runs the program, and
 * said then holds what that run printed. JPEG results are compared byte by byte with segments
 * built by hand. PNG and TIFF results are read back with exiftool and compare, so both programs
 * have to be on the PATH.
 */
#include "image/img_files.h"
#include "program_test.h"

using testing::HasSubstr;

// With a.jpg and packet.xmp.
class kvn_copy : public program_test
{
protected:
    kvn_copy()
    {
        write_jpeg("a.jpg", {});
        folder.file("packet.xmp", std::string(1000, 'x'));
    }
    int copy(words arguments) { return run("kvn-copy", std::move(arguments)); }
};

TEST_F(kvn_copy, copies_byte_for_byte_over_an_old_file)
{
    // The length 4 has to be given, since the text starts with a zero byte, where a plain literal
    // would end.
    folder.file("b", std::string("\0\r\n\xFF", 4));
    // At 14 bytes it is longer than the 4 that replace it, so a copy that did not shorten the old
    // file would leave a tail.
    folder.file("c", "old and longer");
    EXPECT_EQ(copy({"b", "c"}), 0) << said;
    EXPECT_EQ(read_text("c"), read_text("b"));
    // The file supplies the two names: quotes keep the blank in "d e", and # ends the words. The
    // run has to succeed although there is no file x, so x, y and z must not be used.
    folder.file("par", "b \"d e\" # and nothing else");
    EXPECT_EQ(copy({"-par-file", "par", "x", "y", "z"}), 0) << said;
    EXPECT_EQ(read_text("d e"), read_text("b"));
}

TEST_F(kvn_copy, names_the_copy_after_its_format)
{
    write_tiff("scan", {});
    EXPECT_EQ(copy({"-org-ext", "scan", "new/folder/page"}), 1);
    EXPECT_THAT(said, HasSubstr("dst directory >new/folder< does not exist"));
    EXPECT_EQ(copy({"-org-ext", "-create-dir", "scan", "new/folder/page"}), 0) << said;
    EXPECT_EQ(read_text("new/folder/page.tif"), read_text("scan"));
    // A backslash is an ordinary character in a name, so even -create-dir must not make a
    // directory out of the part before it.
    EXPECT_EQ(copy({"-create-dir", "scan", "a\\b"}), 0) << said;
    EXPECT_EQ(read_text("a\\b"), read_text("scan"));
    EXPECT_FALSE(std::filesystem::exists("a"));
}

TEST_F(kvn_copy, a_page_is_never_copied_onto_itself)
{
    const std::string page = read_text("a.jpg");
    std::filesystem::create_symlink("a.jpg", "link");
    std::filesystem::create_hard_link("a.jpg", "same.jpg");
    for (const char *destination : {"a.jpg", "./a.jpg", "link", "same"}) {
        // With -org-ext the name "same" becomes same.jpg, the hard link. The other names already
        // lead to the page and get -v, which does not change the destination.
        const char *extension = std::string(destination) == "same" ? "-org-ext" : "-v";
        EXPECT_EQ(copy({"a.jpg", destination, extension}), 1) << destination;
        // Without -org-ext "same" would be a new file and a valid destination, so "link" takes its
        // turn here.
        EXPECT_EQ(copy({"a.jpg", destination == std::string("same") ? "link" : destination, "-xmp-file",
                        "packet.xmp"}),
                  1);
        EXPECT_EQ(read_text("a.jpg"), page) << destination;
    }
}

TEST_F(kvn_copy, a_jpeg_file_gets_the_packet_behind_what_has_to_be_first)
{
    const std::string page = read_text("a.jpg");
    const std::string soi = "\xFF\xD8", app0 = page.substr(2, 18), rest = page.substr(20);
    // Bytes that look like a segment, inside another one.
    const std::string comment("\xFF\xFE\x00\x08\xFF\xE0\x00\x04\xFF\xE1", 10);
    const std::string jfxx("\xFF\xE0\x00\x0AJFXX\x00\x11\xFF\xFF", 12);
    // The length 0x0407 is 1031: 2 bytes for itself, 29 for the name with its zero and 1000 for
    // the packet. The marker is not counted, so the head is 2 + 2 + 29 = 33 bytes.
    const std::string packet =
        std::string("\xFF\xE1\x04\x07http://ns.adobe.com/xap/1.0/\0", 33) + read_text("packet.xmp");
    // Each file is cut where the packet belongs: behind APP0 and its JFXX extension, even when a
    // comment or fill bytes come before them; without APP0 behind a leading Exif segment, or else
    // right behind the start marker.
    const struct {
        std::string before, after;
    } CASES[] = {
        {soi + app0, rest},
        {soi + app0 + jfxx, rest},
        {soi + comment + app0, rest},
        {soi + "\xFF\xFF" + app0, comment + rest},
        {soi, comment + rest}, // as some cameras write it
        {soi + std::string("\xFF\xE1\x00\x08"
                           "Exif\0\0",
                           10),
         comment + rest},
    };
    for (const auto &[before, after] : CASES) {
        folder.file("in.jpg", before + after);
        // Has to stop here on failure, or the out.jpg of the round before would be compared.
        ASSERT_EQ(copy({"-xmp-file", "packet.xmp", "in.jpg", "out.jpg"}), 0) << said;
        EXPECT_EQ(read_text("out.jpg"), before + packet + after);
    }
}

// Readers show what the first packet says.
TEST_F(kvn_copy, the_packet_of_a_jpeg_file_takes_the_place_of_the_one_that_it_had)
{
    const std::string page = read_text("a.jpg"), soi = page.substr(0, 2), app0 = page.substr(2, 18),
                      rest = page.substr(20);
    const std::string old("\xFF\xE1\x00\x22http://ns.adobe.com/xap/1.0/\0old", 36);
    const std::string more("\xFF\xE1\x00\x28http://ns.adobe.com/xmp/extension/\0old", 42);
    // The literal is in two parts because E is a hex digit and would otherwise be read as part of
    // \x08.
    const std::string exif("\xFF\xE1\x00\x08"
                           "Exif\0\0",
                           10);
    folder.file("new.xmp", "new");
    const std::string packet("\xFF\xE1\x00\x22http://ns.adobe.com/xap/1.0/\0new", 36);
    // The new packet does not inherit the place of the old one: in the second case it moves from
    // behind Exif to right behind APP0, and both extension segments go too. In the third there is
    // no APP0, so Exif stays first.
    const std::pair<std::string, std::string> CASES[] = {
        {soi + app0 + old + rest, soi + app0 + packet + rest},
        {soi + app0 + exif + old + more + more + rest, soi + app0 + packet + exif + rest},
        {soi + exif + old + rest, soi + exif + packet + rest},
    };
    for (const auto &[before, after] : CASES) {
        folder.file("in.jpg", before);
        ASSERT_EQ(copy({"-xmp-file", "new.xmp", "in.jpg", "out.jpg"}), 0) << said;
        EXPECT_EQ(read_text("out.jpg"), after);
    }
}

TEST_F(kvn_copy, a_packet_that_cannot_be_put_in_is_named)
{
    // A segment length has 16 bits, so 65535 is the most: 2 for itself, 29 for the name and 65504
    // for the packet. One byte more must fail before b.jpg is made.
    folder.file("long.xmp", std::string(65505, 'x'));
    EXPECT_EQ(copy({"-xmp-file", "long.xmp", "a.jpg", "b.jpg"}), 1);
    EXPECT_FALSE(std::filesystem::exists("b.jpg"));
    folder.file("long.xmp", std::string(65504, 'x'));
    EXPECT_EQ(copy({"-xmp-file", "long.xmp", "a.jpg", "b.jpg"}), 0) << said;
    // A missing packet file is no error: the page is copied as it is, over the b.jpg that got a
    // packet just before.
    EXPECT_EQ(copy({"-xmp-file", "none.xmp", "a.jpg", "b.jpg"}), 0);
    EXPECT_THAT(said, HasSubstr("INFO: xmp file >none.xmp< no exist"));
    EXPECT_EQ(read_text("b.jpg"), read_text("a.jpg"));
    folder.file("a.bmp", "BM" + std::string(100, 'x'));
    EXPECT_EQ(copy({"-xmp-file", "packet.xmp", "a.bmp", "b.bmp"}), 0);
    EXPECT_THAT(said, HasSubstr("no place for xmp"));
    EXPECT_EQ(read_text("b.bmp"), read_text("a.bmp"));
}

TEST_F(kvn_copy, png_and_tiff_files_get_the_packet_and_keep_the_picture)
{
    write_png("a.png", {});
    write_tiff("a.tif", {});
    write_tiff("big.tif", {}, {.mode = "w8"});
    write_tiff("motorola.tif", {}, {.mode = "wb"});
    // -s3 prints bare values, so a tag that is not there gives an empty text. -a also prints
    // duplicates, so an old title left behind would show as a second line.
    const auto show = [this](const char *tag, const std::string &file) {
        EXPECT_TRUE(process_run({"exiftool", "-a", "-s3", tag, file}, {"", "tags"}).ok());
        const std::string shown = read_text("tags");
        std::filesystem::remove("tags");
        return shown;
    };
    for (const std::string file : {"a.png", "a.tif", "big.tif", "motorola.tif"})
        for (const std::string title : {"Older", "Größe"}) { // the second takes the place of the first
            folder.file("title.xmp",
                        "<?xpacket begin='' id='W5M0MpCehiHzreSzNTczkc9d'?><x:xmpmeta "
                        "xmlns:x='adobe:ns:meta/'><rdf:RDF "
                        "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description "
                        "rdf:about='' xmlns:dc='http://purl.org/dc/elements/1.1/'><dc:title>" +
                            title + "</dc:title></rdf:Description></rdf:RDF></x:xmpmeta>");
            // The second round starts from the result of the first: a.png becomes older-a.png, and
            // that becomes new-a.png.
            const std::string from = title == "Older" ? file : "older-" + file,
                              to = title == "Older" ? "older-" + file : "new-" + file;
            ASSERT_EQ(copy({"-xmp-file", "title.xmp", from, to}), 0) << said;
            EXPECT_EQ(show("-XMP:Title", to), title + "\n") << to;
            EXPECT_EQ(show("-Warning", to), "") << to;
            EXPECT_EQ(show("-Error", to), "") << to;
            EXPECT_TRUE(process_run({"compare", "-metric", "AE", file, to, "null:"}, {"", "tags"}).ok())
                << to;
            std::filesystem::remove("tags");
        }
}

TEST_F(kvn_copy, explains_itself_without_a_complaint)
{
    EXPECT_EQ(copy({"-h"}), 1);
    EXPECT_THAT(said, testing::AllOf(HasSubstr("Usage:"), Not(HasSubstr("ERROR"))));
}

TEST_F(kvn_copy, wrong_arguments_copy_nothing)
{
    folder.file("b", "before");
    const std::pair<words, const char *> CASES[] = {
        {{}, "missing arguments"},
        {{"a.jpg"}, "missing arguments"},
        {{"-v", "a.jpg"}, "missing src and dst file name"},
        {{"a.jpg", "b", "c"}, "argument not found"},
        {{"a.jpg", "b", "-xmp-file"}, "missing xmp file name"},
        {{"", "a.jpg", "b"}, "a file without a name"},
        {{"a.jpg", "b", ""}, "a file without a name"},
        {{"-creat-dir", "a.jpg", "b"}, "argument not found"},
        {{"-par-file", "none", "a.jpg", "b"}, "open par file >none<"},
        {{"no", "b"}, "src file >no< does not exist"},
    };
    for (const auto &[arguments, says] : CASES) {
        EXPECT_EQ(copy(arguments), 1);
        EXPECT_THAT(said, HasSubstr(says));
        EXPECT_EQ(read_text("b"), "before") << says;
    }
}
