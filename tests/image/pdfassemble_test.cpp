/*
 * Builds PDF documents through the pdfassemble functions and judges them by what qpdf, pdftoppm,
 * pdfimages and pdfinfo make of them. The fixture's write() puts one document at a shared path,
 * replacing the last, has qpdf check it and returns its bytes. Each page goes through new_page,
 * then write_data or write_file, then page_end, or page_drop after a failure, and finish closes
 * the document. The tests for a full disk, for huge documents and for many pages drive a stream
 * themselves, without write().
 */
#include "image/pdfassemble.h"

#include "foundation/clv_str.h"
#include "platform/process.h"
#include "platform/replace_file.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using namespace std::string_literals;
using testing::HasSubstr;
using testing::Not;

namespace
{

using file_ptr = std::unique_ptr<FILE, int (*)(FILE *)>;

class pdfassemble_test : public testing::Test
{
protected:
    temp_folder folder;
    // Initialised from folder, so it has to stay declared after it.
    const std::string path = folder / "o.pdf";

    // What a program prints, which must succeed.
    std::string run(const std::vector<std::string> &arguments)
    {
        const std::string log = folder / "output";
        // Every run logs to the same name. With the old log gone, what is read below can only come
        // from this program.
        std::filesystem::remove(log);
        process_result result = process_run(arguments, {.directory = "", .log_file = log});
        EXPECT_TRUE(result.ok()) << arguments[0] << ": " << read_text(log);
        return read_text(log);
    }

    // The document with these pages, which qpdf must find no fault with.
    std::string write(const std::function<void(pdfassemble &)> &pages, const std::string &icc_profile = {})
    {
        replace_result result = replace_file(path.c_str(), [&](FILE *out) {
            auto pdf = pdfassemble_start(out, icc_profile);
            pages(*pdf);
            pdfassemble_finish(*pdf);
            return 0;
        });
        EXPECT_EQ(result, REPLACE_OK);
        // run() already demands a good exit status; the search also catches complaints that are
        // merely printed.
        EXPECT_THAT(run({"qpdf", "--check", path}), Not(HasSubstr("WARNING")));
        return read_text(path);
    }
};

// When this throws, the page is still open, and the caller must call pdfassemble_page_drop before
// the next page or the end.
void add_page(pdfassemble &pdf, const pdf_page &page, std::string_view data)
{
    pdfassemble_new_page(pdf, page);
    pdfassemble_write_data(pdf, data.data(), data.size());
    pdfassemble_page_end(pdf);
}

// One grey pixel of 8 bits, so a single byte such as "x" is a complete image.
constexpr pdf_page DOT = {.width = 8, .height = 8, .image_width = 1, .image_height = 1, .colour = PDF_GREY};
// One pixel of three bytes. The colour is left at its default, which a caller's profile may
// redefine, unlike PDF_SRGB.
constexpr pdf_page RGB_DOT = {.width = 8, .height = 8, .image_width = 1, .image_height = 1};

// Eight rows of eight pixels, each row of `left` four times and `right` four times.
std::string halves(std::string_view left, std::string_view right)
{
    std::string data;
    // i % 8 is the column: 0 to 3 take `left`, 4 to 7 `right`. A sample may have several bytes, so
    // RGB gives 64 * 3 = 192 bytes.
    for (int i = 0; i < 64; ++i)
        data += i % 8 < 4 ? left : right;
    return data;
}

// A stream that keeps what is written but for the large blocks of image data.
file_ptr without_images(std::string &kept)
{
    cookie_io_functions_t functions{};
    // A dropped block is still reported as written, so the writer goes on and counts its bytes as
    // if they were in the file.
    functions.write = [](void *cookie, const char *data, size_t size) {
        if (size < (1 << 20))
            static_cast<std::string *>(cookie)->append(data, size);
        return static_cast<ssize_t>(size);
    };
    file_ptr stream(fopencookie(&kept, "w", functions), fclose);
    // Without a buffer a large write reaches the callback in one piece. Split into smaller ones,
    // it would pass the size test and be kept.
    setvbuf(stream.get(), nullptr, _IONBF, 0);
    return stream;
}

} // namespace

// Puts every row of the table on a page of its own in one document, renders them all and compares
// two pixels of each page with the expected colours.
TEST_F(pdfassemble_test, every_kind_of_image_looks_as_it_was_scanned)
{
    // 0F is 00001111: four pixels of 0, then four of 1, in each of the eight rows.
    const std::string half(8, '\x0F'); // the same picture with one bit a pixel
    // The entries hold blue first: number 0 is red and number 1 blue, as the expected RED_BLUE
    // shows.
    const pdf_palette_entry palette[] = {{0, 0, 255, 0}, {255, 0, 0, 0}};
    const std::string BLACK_WHITE = "000000 FFFFFF", WHITE_BLACK = "FFFFFF 000000",
                      RED_BLUE = "FF0000 0000FF";
    // Group 4: four white and four black pixels, then seven times "as above".
    const std::string g4 = "\x36\xFF\xFF\x00\x10\x01"s;

    // `colours` names the left and the right half as rendered. With white as 0 a sample is
    // reversed: 33 shows as CC, since FF - 33 = CC.
    struct {
        const char *name;
        pdf_page page;
        std::string data, colours;
    } const pages[] = {
        {"PBM", {.colour = PDF_BILEVEL, .white_is_zero = true}, half, WHITE_BLACK},
        {"bilevel, 0 black", {.colour = PDF_BILEVEL}, half, BLACK_WHITE},
        {"Group 4", {.colour = PDF_BILEVEL, .filter = PDF_G4, .white_is_zero = true}, g4, WHITE_BLACK},
        {"Group 4, 0 black", {.colour = 8, .filter = PDF_G4}, g4, BLACK_WHITE},
        {"LZW", {.colour = 3, .filter = PDF_LZW}, "\x80\x03\xE0\x50\x38\x14\x04"s, BLACK_WHITE},
        {"Deflate",
         {.colour = PDF_BILEVEL, .filter = PDF_FLATE},
         "\x78\x01\x01\x08\x00\xF7\xFF"s + half + "\x02\x24\x00\x79"s,
         BLACK_WHITE},
        {"PackBits", {.colour = PDF_BILEVEL, .filter = PDF_RUNLENGTH}, "\xF9\x0F", BLACK_WHITE},
        {"grey", {.colour = PDF_GREY}, halves("\x33"s, "\xCC"s), "333333 CCCCCC"},
        {"grey, 0 white",
         {.colour = PDF_GREY, .white_is_zero = true},
         halves("\x33"s, "\xCC"s),
         "CCCCCC 333333"},
        {"grey of 16 bits",
         {.colour = PDF_GREY, .bits = 16},
         halves("\x33\x33"s, "\xCC\xCC"s),
         "333333 CCCCCC"},
        {"RGB", {.colour = PDF_RGB}, halves("\xFF\0\0"s, "\0\0\xFF"s), RED_BLUE},
        {"palette", {.colour = PDF_PALETTE, .palette = palette}, halves("\0"s, "\1"s), RED_BLUE},
        {"palette of 1 bit", {.colour = PDF_PALETTE, .bits = 1, .palette = palette}, half, RED_BLUE},
        {"built-in palette", {.colour = PDF_PALETTE}, halves("\xB4"s, "\x05"s), RED_BLUE},
    };
    write([&](pdfassemble &pdf) {
        for (const auto &row : pages) {
            pdf_page page = row.page;
            // Eight points for eight pixels, so that rendering at 72 dpi gives back exactly one
            // pixel for each pixel put in.
            page.width = page.height = page.image_width = page.image_height = 8;
            add_page(pdf, page, row.data);
        }
    });
    run({"pdftoppm", "-r", "72", path, folder / "page"});
    for (size_t i = 0; i < std::size(pages); ++i) {
        // pdftoppm pads page numbers to the width of the last one. The table must therefore keep
        // between 10 and 99 rows for two digits to fit.
        const std::string ppm = read_text(folder / clv_strdup_printf("page-%02zu.ppm", i + 1));
        // The header "P6\n8 8\n255\n" has 11 bytes and the pixels 192. A shorter file must stop
        // the test here, as the code below indexes into it.
        ASSERT_EQ(ppm.size(), 11u + 8 * 8 * 3) << pages[i].name;
        auto colour = [&](size_t x) {
            // Skips the header and four rows of 24 bytes, so it reads the fifth row: pixel 6
            // starts at 11 + 96 + 18 = 125.
            auto byte = [&](size_t n) { return static_cast<unsigned char>(ppm[11 + 4 * 24 + x * 3 + n]); };
            return clv_strdup_printf("%02X%02X%02X", byte(0), byte(1), byte(2));
        };
        // Columns 1 and 6 lie well inside their halves, away from the edge between columns 3 and
        // 4.
        EXPECT_EQ(colour(1) + " " + colour(6), pages[i].colours) << pages[i].name;
    }
}

TEST_F(pdfassemble_test, a_jpeg_goes_in_byte_for_byte)
{
    write([](pdfassemble &pdf) { add_page(pdf, DOT, "x"); });
    // Makes the JPEG to be embedded: 8 points at 720 dpi are 80 pixels, the image size given
    // below.
    run({"pdftoppm", "-jpeg", "-r", "720", path, folder / "a"});
    const std::string jpeg = read_text(folder / "a-1.jpg");
    const std::string text = write([&](pdfassemble &pdf) {
        file_ptr file(fopen((folder / "a-1.jpg").c_str(), "rb"), fclose);
        pdfassemble_new_page(
            pdf, {.width = 595, .height = 842, .image_width = 80, .image_height = 80, .filter = PDF_DCT});
        pdfassemble_write_file(pdf, file.get());
        pdfassemble_page_end(pdf);
    });
    // The matrix stretches the image over the whole page, whatever its own proportions are.
    EXPECT_THAT(text, HasSubstr("q 595 0 0 842 0 0 cm /IMG0 Do Q"));
    run({"pdfimages", "-all", path, folder / "b"});
    EXPECT_EQ(read_text(folder / "b-000.jpg"), jpeg);
}

// Takes the built-in profile out of a first document and hands it back as the caller's own, then
// compares how the colours are declared in each case.
TEST_F(pdfassemble_test, a_profile_replaces_the_output_intent_for_rgb_only)
{
    const std::string plain = write([](pdfassemble &pdf) { add_page(pdf, RGB_DOT, "rgb"); });
    EXPECT_THAT(plain, HasSubstr("/OutputIntents 11 0 R"));
    EXPECT_THAT(plain, HasSubstr("/Size 18\r\n"));
    run({"qpdf", "--show-object=10", "--raw-stream-data", path});
    // Has to be read before the next write(), whose qpdf check replaces this log.
    const std::string profile = read_text(folder / "output");
    // Bytes 16 to 19 of an ICC profile name its colour space. This makes sure that object 10
    // really was the profile.
    ASSERT_EQ(profile.substr(16, 4), "RGB ");

    const std::string by_profile = write([](pdfassemble &pdf) { add_page(pdf, RGB_DOT, "rgb"); }, profile);
    EXPECT_THAT(by_profile, HasSubstr("[/ICCBased "));
    EXPECT_THAT(by_profile, Not(HasSubstr("/OutputIntents")));

    const std::string both = write(
        [](pdfassemble &pdf) {
            pdf_page page = RGB_DOT;
            // A page that asks for sRGB by name does not use the caller's profile.
            page.colour = PDF_SRGB;
            add_page(pdf, page, "rgb");
        },
        profile);
    EXPECT_THAT(both, Not(HasSubstr("/ICCBased")));

    // A profile that does not fit would make every page unreadable.
    EXPECT_THAT(write([](pdfassemble &pdf) { add_page(pdf, RGB_DOT, "rgb"); }, "no profile"),
                HasSubstr("/DeviceRGB"));
}

TEST_F(pdfassemble_test, viewers_find_the_metadata)
{
    // Holds what each encoding has to treat specially: letters beyond ASCII, one beyond 16 bits, a
    // backslash, brackets and angle brackets. The literal is split because the "e" would otherwise
    // be read as part of the hex escape.
    const std::string title = "Gr\xC3\xBC\xC3\x9F"s + "e (1\\2) <\xF0\x9F\x98\x80>";
    auto with_title = [&](pdfassemble &pdf, pdf_filter filter) {
        pdfassemble_add_meta_item(pdf, {"Title", title, META_INFO, META_TO_INFO});
        // A bracket that is never closed would run past the end of a PDF string unless it is
        // escaped.
        pdfassemble_add_meta_item(pdf, {"Subject", "A (1", META_INFO, META_TO_INFO});
        pdfassemble_add_meta_item(pdf, {"title", title, META_DC | META_ALT, META_TO_XMP});
        pdf_page page = DOT;
        page.filter = filter;
        // These seven bytes serve both filters: as raw data they are more than the one byte a DOT
        // needs, which is accepted.
        add_page(pdf, page, "\x80\x03\xE0\x50\x38\x14\x04"s);
    };
    write([&](pdfassemble &pdf) { with_title(pdf, PDF_RAW); });
    const std::string info = run({"pdfinfo", path});
    EXPECT_THAT(info, HasSubstr(title));
    EXPECT_THAT(info, HasSubstr("A (1\n"));
    EXPECT_THAT(run({"pdfinfo", "-meta", path}), HasSubstr("<pdfaid:part>1</pdfaid:part>"));

    // PDF/A knows no LZW, so such a document must not pass for one.
    write([&](pdfassemble &pdf) { with_title(pdf, PDF_LZW); });
    EXPECT_THAT(run({"pdfinfo", "-meta", path}), Not(HasSubstr("pdfaid")));

    const std::string packet = folder.file("packet.xmp", "<?xpacket begin=''?> my own <?xpacket end='w'?>");
    write([&](pdfassemble &pdf) {
        // A file that cannot be read is reported by false, and the document can still take another
        // packet.
        EXPECT_FALSE(pdfassemble_set_xmp_file(pdf, (folder / "missing").c_str()));
        EXPECT_TRUE(pdfassemble_set_xmp_file(pdf, packet.c_str()));
        with_title(pdf, PDF_RAW);
    });
    // The caller's packet goes in unchanged, without the title added later; the newline comes from
    // pdfinfo.
    EXPECT_EQ(run({"pdfinfo", "-meta", path}), read_text(packet) + "\n");
}

TEST_F(pdfassemble_test, a_page_that_fails_costs_no_other_page)
{
    write([&](pdfassemble &pdf) {
        add_page(pdf, DOT, "x");
        pdf_page large = DOT;
        // One pixel by 100 rows needs 100 bytes, and "cut off" has seven.
        large.image_height = 100;
        EXPECT_THROW(add_page(pdf, large, "cut off"), pdfassemble_error);
        EXPECT_THROW(pdfassemble_new_page(pdf, DOT), pdfassemble_error); // still open
        // Refusing to finish does not spoil the document: write() finishes it successfully after
        // the page has been dropped.
        EXPECT_THROW(pdfassemble_finish(pdf), pdfassemble_error);
        pdfassemble_page_drop(pdf);

        pdfassemble_new_page(pdf, DOT);
        file_ptr directory(fopen(folder.path().c_str(), "rb"), fclose); // opens, but cannot be read
        EXPECT_THROW(pdfassemble_write_file(pdf, directory.get()), pdfassemble_error);
        pdfassemble_page_drop(pdf);

        pdf_page nothing = DOT;
        nothing.image_width = 0;
        // Refused before a page is opened, so no drop is needed here.
        EXPECT_THROW(pdfassemble_new_page(pdf, nothing), pdfassemble_error);
        add_page(pdf, DOT, "x");
    });
    EXPECT_THAT(run({"pdfinfo", path}), HasSubstr("Pages:           2\n"));
}

TEST_F(pdfassemble_test, a_full_disk_is_seen)
{
    // Small writes wait in the stream's buffer: only the end meets the disk.
    file_ptr full(fopen("/dev/full", "wb"), fclose);
    auto pdf = pdfassemble_start(full.get());
    EXPECT_THROW(pdfassemble_finish(*pdf), pdfassemble_error);
    // The error stays with the document; a second try must not look like success.
    EXPECT_THROW(pdfassemble_finish(*pdf), pdfassemble_error);
}

// 28900 points exceed the 14400 units viewers accept. A unit of 2 still leaves 14450, so it
// becomes 3, and 2000 / 3 and 28900 / 3 are cut to 666 and 9633. A page of no size gets 3 by 3.
TEST_F(pdfassemble_test, a_page_larger_than_viewers_accept_gets_a_larger_unit)
{
    const std::string text = write([](pdfassemble &pdf) {
        pdf_page plan = DOT;
        plan.width = 2000, plan.height = 28'900;
        add_page(pdf, plan, "x");
        pdf_page speck = DOT;
        speck.width = speck.height = 0;
        add_page(pdf, speck, "x");
    });
    for (const char *part : {"/MediaBox [0 0 666 9633]", "/UserUnit 3.0000", "/MediaBox [0 0 3 3]"})
        EXPECT_THAT(text, HasSubstr(part));
}

// The cross-reference table has ten digits for an offset. Each round of 80 blocks of 64 MiB is
// 5,368,709,120 bytes: the first fits, the second would pass 9,999,999,999.
TEST_F(pdfassemble_test, a_document_can_have_ten_digits_of_bytes_and_no_more)
{
    const std::string block(64 << 20, 'x');
    uint64_t written = 0;
    auto write_5_gb = [&](pdfassemble &pdf) {
        // `written` grows only after a block was accepted, so the one that throws is not counted.
        for (int i = 0; i < 80; ++i, written += block.size())
            pdfassemble_write_data(pdf, block.data(), block.size());
    };
    // The stream writes into this string, so it must be declared first and outlive it.
    std::string kept;
    file_ptr out = without_images(kept);
    auto pdf = pdfassemble_start(out.get());
    pdfassemble_new_page(*pdf, DOT);
    write_5_gb(*pdf);
    const uint64_t first_image = written;
    pdfassemble_page_end(*pdf);
    pdfassemble_new_page(*pdf, DOT);
    EXPECT_THROW(write_5_gb(*pdf), pdfassemble_error);
    pdfassemble_page_drop(*pdf);
    pdfassemble_finish(*pdf);

    const size_t table = kept.find("0000000000 65535 f\r\n");
    // Entries are 20 bytes long and start with the offset, so object n is found at 20 * n after
    // the entry of object 0.
    auto place = [&](size_t object) { return std::stoull(kept.substr(table + 20 * object, 10)); };
    // `kept` lacks the image data, so the true offset is the place in it plus the bytes left out
    // before that object.
    EXPECT_EQ(place(18), kept.find("18 0 obj") + first_image);
    // Object 1 comes after both images, and the dropped page's bytes still count. The newline in
    // the search keeps "11 0 obj" from matching.
    EXPECT_EQ(place(1), kept.find("\n1 0 obj") + 1 + written);
}

TEST_F(pdfassemble_test, a_document_holds_any_number_of_pages)
{
    constexpr int PAGES = 20'000;
    file_ptr out(fopen(path.c_str(), "wb"), fclose);
    auto pdf = pdfassemble_start(out.get());
    // Only the last page is in colour, so finding "rgb" on page 20000 shows that the order held to
    // the end.
    for (int page = 1; page <= PAGES; ++page)
        add_page(*pdf, page == PAGES ? RGB_DOT : DOT, page == PAGES ? "rgb" : "x");
    pdfassemble_finish(*pdf);
    // Closes the file so that its last buffered bytes are on disk before other programs read it.
    out.reset();
    EXPECT_THAT(run({"pdfinfo", path}), HasSubstr("Pages:           20000\n"));
    EXPECT_THAT(run({"pdfimages", "-list", "-f", "4096", "-l", "4097", path}), HasSubstr("\n4097 "));
    EXPECT_THAT(run({"pdfimages", "-list", "-f", "20000", path}), HasSubstr(" rgb "));
}
