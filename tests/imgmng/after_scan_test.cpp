/*
 * Checks clv_do_after_scan() on single imported pages: which zones yield a bar code or a text, how
 * the characters come out, and what a failing tool leaves behind. Each test draws a picture,
 * imports it into a fresh store and passes the slot with a list of zone strings. What comes back
 * has an entry per zone, and after_scan_results() reduces it to pairs of variable and value,
 * leaving out zones without a value and errors.
 */
#include "imgmng/after_scan.h"

#include "bar_code_page.h"
#include "commands/signal_hook.h"
#include "config/kvn_env.h"
#include "imgmng/img_import.h"
#include "job_folder.h"
#include "platform/process.h"

#include <gmock/gmock.h>

#include <array>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;
using testing::StartsWith;

namespace
{

class zones : public testing::Test
{
protected:
    // Gives the slot of the imported page, which the tests pass on to clv_do_after_scan().
    int import(const std::string &file) { return img_import(store, {.files = {file}}).last; }

    // Declared before the store, so it is destroyed after it and the files stay there as long as
    // the store is open.
    const temp_folder folder;
    const std::shared_ptr<img_store> store = img_store_open(folder / "job").store;
};

} // namespace

TEST_F(zones, bar_codes_are_read_where_they_stand)
{
    const int slot = import(folder.file("page.pgm", page_with({"CHR-0002", "4711"})));
    std::string status;
    // The comma makes the lambda append the message and return 0. It holds a reference to the
    // local status, hence the hook is reset at the end of the test.
    signal_hook_set({.send = [&](const char *, const char *message, int) { return status += message, 0; },
                     .script_remote = {}});
    // The first two zones overlap from x 450 to 560 and still give one code each. The tool may be
    // in capitals, and a zone may run on for 9999. The last three cover an empty place, a place
    // far to the right and an unknown tool, and give no value.
    const auto read = clv_do_after_scan(*store, slot,
                                        {"BARCODE:default+X:0+y:0+w:560+h:60+variable:barcode_1",
                                         "barcode:default+x:450+y:0+w:9999+h:9999+variable:barcode_2",
                                         "barcode:default+x:0+y:70+w:1200+h:50+variable:barcode_3",
                                         "barcode:default+x:5000+y:0+w:10+h:10+variable:barcode_4",
                                         "nothing:default+variable:none"});
    EXPECT_EQ(read.size(), 5u) << "also those where nothing is";
    EXPECT_THAT(after_scan_results(read),
                ElementsAre(Pair("barcode_1", "CHR-0002"), Pair("barcode_2", "4711")));
    EXPECT_THAT(status, testing::AllOf(StartsWith("cmd=1cmd=2&text="), HasSubstr("Empty value")));
    signal_hook_set({});
}

TEST_F(zones, bar_codes_have_their_letters)
{
    // The white edge is four dots wide, which is the quiet zone a QR code needs to be found.
    constexpr int SIDE = 21, DOT = 4, EDGE = 4 * DOT;
    using qr_code = std::array<int, SIDE>; // a row each
    const qr_code utf8 = {0x1fcb7f, 0x105a41, 0x17595d, 0x174a5d, 0x17515d, 0x105341, 0x1fd57f,
                          0x001f00, 0x1a6c76, 0x0cb46a, 0x064d88, 0x153a35, 0x03455a, 0x001204,
                          0x1fdcbe, 0x104b81, 0x174a61, 0x17563f, 0x174135, 0x105cf0, 0x1fd32a},
                  latin = {0x1fcb7f, 0x104e41, 0x175b5d, 0x174a5d, 0x17455d, 0x104141, 0x1fd57f,
                           0x001b00, 0x1dfec4, 0x1cb443, 0x046516, 0x099843, 0x0cc150, 0x0016a2,
                           0x1fd2eb, 0x1057b0, 0x175ae3, 0x174862, 0x17551d, 0x105c72, 0x1fdd5b},
                  kanji = {0x1fc57f, 0x104141, 0x17545d, 0x17415d, 0x174b5d, 0x104e41, 0x1fd57f,
                           0x001400, 0x1df5c4, 0x19a6ab, 0x06d2ef, 0x0c9fb7, 0x15c6ea, 0x001843,
                           0x1fdd1b, 0x105c4f, 0x175955, 0x174eaa, 0x175ee5, 0x105bba, 0x1fd6e4};
    const std::pair<qr_code, const char *> cases[] = {{utf8, "Müller"}, {latin, "Jäger"}, {kanji, "東京"}};
    for (const auto &[code, text] : cases) {
        // 21 dots of 4 pixels and two edges of 16 make 116 pixels a side.
        constexpr int SIZE = SIDE * DOT + 2 * EDGE;
        std::string page = "P5 " + std::to_string(SIZE) + ' ' + std::to_string(SIZE) + " 255\n";
        for (int y = -EDGE; y < SIZE - EDGE; ++y)
            for (int x = -EDGE; x < SIZE - EDGE; ++x) {
                // Has to be tested before the row is taken: y starts at -16, which at() would
                // refuse, and -3 / 4 is 0, so the first dots would spread into the edge.
                const bool is_in = std::min(x, y) >= 0 && std::max(x, y) < SIDE * DOT;
                // The highest of the 21 bits is the left column: x = 0 shifts by 20, x = 83 by 0.
                // A set bit becomes a black byte. Both values are single characters, so the zero
                // is appended like any other.
                page += is_in && code.at(size_t(y / DOT)) >> (SIDE - 1 - x / DOT) & 1 ? '\0' : '\xff';
            }
        const int slot = import(folder.file("page.pgm", page));
        EXPECT_THAT(after_scan_results(clv_do_after_scan(
                        *store, slot, {"barcode:default+x:0+y:0+w:999+h:999+variable:barcode_1"})),
                    ElementsAre(Pair("barcode_1", text)));
    }
}

TEST_F(zones, texts_are_read_and_errors_are_no_values)
{
    // ImageMagick draws the text as the test runs. Without the picture there is nothing to import,
    // so a failure ends the test here.
    ASSERT_TRUE(process_run({"convert", "-font", "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
                             "-pointsize", "60", "label:Register of Ships, 1842", folder / "page.png"})
                    .ok());
    const int slot = import(folder / "page.png");
    const std::vector<std::string> zone = {"ocr:default+x:0+y:0+w:2000+h:100+variable:ocr_1"};
    EXPECT_THAT(after_scan_results(clv_do_after_scan(*store, slot, zone)),
                ElementsAre(Pair("ocr_1", "Register of Ships, 1842")));

    // Nothing has this name in the test's own folder, so the tool cannot start. Slot and zone stay
    // the same, which leaves the tool as the one difference from the reading above.
    kvn_env_set_tools({.path_tesseract_exe = folder / "missing"});
    const auto failed = clv_do_after_scan(*store, slot, zone);
    // The error stands in the text of the entry, where a value would be, so after_scan_results()
    // has to keep it from becoming an index value.
    EXPECT_THAT(failed.at(0).text, StartsWith("ERROR: "));
    EXPECT_THAT(after_scan_results(failed), testing::IsEmpty());
}
