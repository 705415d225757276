#include "imgmng/after_scan.h"

#include "bar_code_page.h"
#include "commands/signal_hook.h"
#include "config/kvn_env.h"
#include "imgmng/img_import.h"
#include "job_folder.h"
#include "platform/process.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;
using testing::StartsWith;

namespace
{

class zones : public testing::Test
{
protected:
    int import(const std::string &file) { return img_import(store, {.files = {file}}).last; }

    const temp_folder folder;
    const std::shared_ptr<img_store> store = img_store_open(folder / "job").store;
};

} // namespace

TEST_F(zones, bar_codes_are_read_where_they_stand)
{
    const int slot = import(folder.file("page.pgm", page_with({"CHR-0002", "4711"})));
    std::string status;
    signal_hook_set({.send = [&](const char *, const char *message, int) { return status += message, 0; },
                     .script_remote = {}});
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

TEST_F(zones, texts_are_read_and_errors_are_no_values)
{
    ASSERT_TRUE(process_run({"convert", "-font", "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
                             "-pointsize", "60", "label:Register of Ships, 1842", folder / "page.png"})
                    .ok());
    const int slot = import(folder / "page.png");
    const std::vector<std::string> zone = {"ocr:default+x:0+y:0+w:2000+h:100+variable:ocr_1"};
    EXPECT_THAT(after_scan_results(clv_do_after_scan(*store, slot, zone)),
                ElementsAre(Pair("ocr_1", "Register of Ships, 1842")));

    kvn_env_set_tools({.path_tesseract_exe = folder / "missing"});
    const auto failed = clv_do_after_scan(*store, slot, zone);
    EXPECT_THAT(failed.at(0).text, StartsWith("ERROR: "));
    EXPECT_THAT(after_scan_results(failed), testing::IsEmpty());
}
