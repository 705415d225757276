/*
 * Scans from a simulated scanner into a job folder on disk and compares the pages the job then
 * holds with those expected. The fixture puts pages in through img_transaction, ties a
 * drx_scan_engine to the job with scan_to_job_follow, starts the scan and joins the engine's
 * thread before it reads the job. Following comes before starting. The tests vary the place, the
 * place holders, the number of images from a sheet, the moment of a stop or a broken transfer, and
 * other writers to the same job.
 */
#include "imgmng/scan_to_job.h"

#include "foundation/clv_dir.h"
#include "image/clv_img_check.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_import.h"
#include "scan/scan_request.h"
#include "scanner_sim.h"

#include <gmock/gmock.h>
#include <map>
#include <set>

using namespace testing;

namespace
{

// gtest builds a new fixture for each test, so no job, engine or scanner is carried over. The
// order of the data members matters: the store opens inside folder, and request reads the
// scanner's address and the store's capture path.
class scan_into_job : public Test
{
protected:
    void put(int format) const { put(store, format); }
    // A failed ASSERT returns from this method only, so the test would go on with a job that lacks
    // the page.
    void put(const std::shared_ptr<img_store> &job, int format, const img_place &place = {}) const
    {
        const auto page = img_transaction::begin(job, place);
        ASSERT_EQ(page->new_image(format), 0);
        // A place holder goes in without a file. Any other page gets the three bytes "old" as its
        // image, whatever its format says, and pages() knows it again by them.
        ASSERT_EQ(page->put_data(
                      format == IMG_TYPE_PLACEHOLDER
                          ? img_put{.typ = PUT_PLACEHOLDER, .format = format}
                          : img_put{.typ = PUT_IMAGE, .file = folder.file("old", "old"), .format = format}),
                  0);
        ASSERT_EQ(page->commit(), 0);
    }
    // Each page as "old", "new", or "-" for a place holder.
    std::string pages() const
    {
        std::string all;
        file_list_foreach(*store->list, 0, [&](int slot, const std::string &data) {
            const std::string id = img_mng_gen_file_id(slot);
            const auto entry = img_list_record<img_list_entry>(data);
            const std::string image = read_text(store->paths.file(IMAGE_FILE, id));
            // The flag has to be asked first: a place holder does not hold the text "old" and
            // would otherwise be listed as "new".
            all += entry.flags & PLACEHOLDER_PRESENT ? "- " : image == "old" ? "old " : "new ";
            // Pages put in by the tests do not pass these checks by size, as their image has only
            // three bytes. A scanned page must have its image, preview and info file, each with
            // more than 50 bytes.
            if (entry.flags & SCANNED_IMAGE_PRESENT) {
                EXPECT_EQ(entry.format, IMG_TYPE_JFIF);
                for (const int typ : {PUT_IMAGE, PUT_PREVIEW, PUT_INFO})
                    EXPECT_GT(read_text(img_put_place(store->paths, typ, id)).size(), 50u);
            }
            return 0;
        });
        return all;
    }
    // The whole content of each image in job order, for tests that must tell one scanned page from
    // another where pages() says "new" for both.
    std::vector<std::string> pictures() const
    {
        std::vector<std::string> all;
        file_list_foreach(*store->list, 0, [&](int slot, const std::string &) {
            all.push_back(read_text(store->paths.file(IMAGE_FILE, img_mng_gen_file_id(slot))));
            return 0;
        });
        return all;
    }
    scan_to_job_end scan(scan_to_job target)
    {
        // The callback below refers to this local variable, so the thread has to be joined before
        // the method returns.
        scan_to_job_end end = {};
        target.store = store;
        target.ended = [&](const scan_to_job_result &result) { end = result.end; };
        EXPECT_EQ(scan_to_job_follow(*engine, target), 0);
        // The target is already handed over here, but no sheet has been asked for. Whatever the
        // hook does to the job falls between the two.
        if (before_start)
            before_start();
        EXPECT_EQ(scan_start(*engine, request), 0);
        engine->thread.join();
        return end;
    }

    const temp_folder folder;
    std::function<void()> before_start;
    const scanner_sim scanner;
    std::shared_ptr<img_store> store = img_store_open(folder / "job").store;
    std::unique_ptr<drx_scan_engine> engine = drx_scan_new(nullptr, nullptr);
    scan_request request{.host = scanner.address(),
                         .settings = "dpi:75+fileformat:jpeg",
                         .count = 2,
                         .directory = store->paths.capture + "/tmp",
                         .prefix = "kvn-"};
};

} // namespace

TEST_F(scan_into_job, puts_pages_where_they_are_wanted)
{
    // Each case starts from "old - old - " in slots 1 to 4 and scans two sheets with one image
    // each. Replacing from slot 3 uses up slots 3 and 4; from slot 4 only one page is left to
    // replace, so the second is appended. With max_pages 4 a replacement still fits, as the job
    // does not grow. With max_pages 5 only one of two appended pages has room, and the scan ends
    // as SCAN_TO_JOB_FULL.
    const struct {
        scan_to_job target;
        const char *pages;
        scan_to_job_end end = SCAN_TO_JOB_DONE;
    } CASES[] = {
        {{}, "old - old - new new "},
        {{.place = {.mode = PUT_INSERT, .slot = 1}}, "old new new - old - "},
        {{.place = {.mode = PUT_INSERT, .slot = 1, .before = true}}, "new new old - old - "},
        {{.place = {.mode = PUT_REPLACE, .slot = 3}}, "old - new new "},
        {{.place = {.mode = PUT_REPLACE, .slot = 3}, .max_pages = 4}, "old - new new "},
        {{.place = {.mode = PUT_REPLACE, .slot = 4}}, "old - old new new "},
        {{.place = {.mode = PUT_REPLACE, .slot = 1}, .place_holders = PLACE_HOLDERS_AFTER},
         "new - new - old - "},
        {{.place = {.mode = PUT_REPLACE, .slot = 1}, .place_holders = PLACE_HOLDERS_BEFORE},
         "- new - new old - "},
        {{.fills_place_holders = true}, "old new old new "},
        {{.place_holders = PLACE_HOLDERS_AFTER}, "old - old - new - new - "},
        {{.place = {.mode = PUT_INSERT, .slot = 1}, .place_holders = PLACE_HOLDERS_BEFORE},
         "old - new - new - old - "},
        {{.max_pages = 5}, "old - old - new ", SCAN_TO_JOB_FULL},
    };
    for (const auto &each : CASES) {
        SCOPED_TRACE(each.pages);
        // The old store is let go before its folder is deleted, and the new one numbers its slots
        // from 1 again, which the slots in the cases rely on.
        store = nullptr;
        std::filesystem::remove_all(folder / "job");
        store = img_store_open(folder / "job").store;
        for (const int format : {IMG_TYPE_JPEG, IMG_TYPE_PLACEHOLDER, IMG_TYPE_JPEG, IMG_TYPE_PLACEHOLDER})
            put(format);
        EXPECT_EQ(scan(each.target), each.end);
        EXPECT_EQ(pages(), each.pages);
        EXPECT_TRUE(store->idle());
    }
}

// A batch of hundreds is asked for; it ends with the last place holder.
TEST_F(scan_into_job, fills_no_more_than_the_place_holders)
{
    put(IMG_TYPE_PLACEHOLDER);
    // Far more sheets than the single place holder can take, so the scan has to end by itself
    // after the first one and still count as done.
    request.count = 10000;
    EXPECT_EQ(scan({.fills_place_holders = true}), SCAN_TO_JOB_DONE);
    EXPECT_EQ(pages(), "new ");
}

TEST_F(scan_into_job, a_place_holder_takes_all_images_of_its_sheet)
{
    // Two regions make two images from one sheet. Two sheets then give four pages for two place
    // holders, and the "old" page between them stays where it is.
    request.regions = {"image_w:1000", "image_w:2000"};
    for (const int format : {IMG_TYPE_PLACEHOLDER, IMG_TYPE_JPEG, IMG_TYPE_PLACEHOLDER})
        put(format);
    EXPECT_EQ(scan({.fills_place_holders = true}), SCAN_TO_JOB_DONE);
    EXPECT_EQ(pages(), "new new old new new ");
}

TEST_F(scan_into_job, replaces_no_picture_that_a_colleague_brings_meanwhile)
{
    for (int i = 0; i < 4; ++i)
        put(IMG_TYPE_JPEG);
    request.count = 3;
    // The colleague has a store of its own on the same folder. It appends a page in slot 5 and
    // replaces slot 3, both after the four puts above.
    before_start = [this] {
        const auto colleague = img_store_open(folder / "job").store;
        put(colleague, IMG_TYPE_JPEG);
        put(colleague, IMG_TYPE_JPEG, {.mode = PUT_REPLACE, .slot = 3});
    };
    // The value 4 stands for the job as the four puts left it. Three pages are to replace from
    // slot 2 on: slot 2 is taken, slot 3 is passed over because it changed since, slot 4 is taken,
    // slot 5 is passed over as it is newer, and the third page goes to the end.
    EXPECT_EQ(scan({.place = {.mode = PUT_REPLACE, .slot = 2, .changes = 4}}), SCAN_TO_JOB_DONE);
    EXPECT_EQ(pages(), "old new old new old new ");
    // Importing keeps the same rule. By now slot 4 holds a scanned page newer than change 4, and
    // so do the slots behind it, so both files are appended and the job grows from six pages to
    // eight.
    const std::string file = folder.file("page.pgm", "P5 2 2 255 aaaa");
    EXPECT_EQ(
        img_import(store, {.files = {file, file}, .place = {.mode = PUT_REPLACE, .slot = 4, .changes = 4}})
            .pages,
        2);
    EXPECT_EQ(pages(), "old new old new old new new ");
}

// The second sheet breaks off at its back. Somebody scans it again, and finds every page once, in order.
TEST_F(scan_into_job, a_sheet_comes_whole_or_not_at_all)
{
    // Two sheets with two images each are asked for, and the fourth image breaks off. The front of
    // the second sheet has arrived by then but must not appear, so only the first sheet's two
    // pages are new. When replacing from slot 1, these two take the place of a single old page.
    const struct {
        scan_to_job target;
        const char *broken_off, *again;
    } CASES[] = {
        {{}, "old old old new new ", "old old old new new new new "},
        {{.place = {.mode = PUT_INSERT, .slot = 1}}, "old new new old old ", "old new new new new old old "},
        {{.place = {.mode = PUT_REPLACE, .slot = 1}}, "new new old old ", "new new new new old "},
    };
    for (const char *const sides : {"duplex:on", "image_w:2000"}) {
        // A sheet gets its two images either from its two sides or from two regions on one side.
        // The first letter of the text decides whether it goes into the settings or, twice, into
        // the regions.
        request.settings = "dpi:75+fileformat:jpeg" + (*sides == 'd' ? std::string("+") + sides : "");
        request.regions = *sides == 'd' ? std::vector<std::string>() : std::vector<std::string>{sides, sides};
        for (const auto &each : CASES) {
            SCOPED_TRACE(std::string(sides) + ": " + each.again);
            store = nullptr;
            std::filesystem::remove_all(folder / "job");
            store = img_store_open(folder / "job").store;
            for (int i = 0; i < 3; ++i)
                put(IMG_TYPE_JPEG);
            request.count = 2;
            scanner.press("fault_at:image+fault_after:3+fault_count:1+fault:cut");
            EXPECT_EQ(scan(each.target), SCAN_TO_JOB_BROKEN_OFF);
            EXPECT_EQ(pages(), each.broken_off);
            // The third image was received whole, yet its sheet was not, so its file must not be
            // left in the scan folder either.
            EXPECT_THAT(dir_list(request.directory.c_str()), Not(Contains(StartsWith("scan-"))))
                << "the disk may be full";

            request.count = 1;
            scan_to_job rest = each.target;
            // After the first sheet the third page is where the work goes on. For inserting, "old
            // new new old old " has the last new page there, and the next sheet goes behind it.
            // For replacing, "new new old old " has the next old page there.
            if (rest.place.mode != PUT_APPEND) // where the window is then
                rest.place.slot = file_list_nth(*store->list, 3);
            EXPECT_EQ(scan(rest), SCAN_TO_JOB_DONE);
            EXPECT_EQ(pages(), each.again);
        }
    }
}

// The sheet has left the feeder: whoever goes on with the next one would miss it.
TEST_F(scan_into_job, a_stop_costs_no_sheet_that_has_come_and_tells_of_one_that_has_not)
{
    using namespace std::chrono_literals;
    // Whether a sheet is under way decides the result. While waiting there is none, so the stop
    // counts as done. During the scan or the transfer the sheet is lost, and the end says so. Once
    // the image is complete the page is kept, but with duplex the sheet is complete only after the
    // back: stopping after the front gives no page, after the back both.
    const struct {
        const char *settings;
        int status, side; // where it is stopped
        const char *pages;
        scan_to_job_end end = SCAN_TO_JOB_DONE;
    } CASES[] = {
        {"scanmode:wait", DRX_SCAN_STATUS_WAITING, DRX_FRONT, ""},
        {"scanmode:direct", DRX_SCAN_STATUS_SCAN, DRX_FRONT, "", SCAN_TO_JOB_BROKEN_OFF},
        {"scanmode:direct", DRX_SCAN_STATUS_IMAGE, DRX_FRONT, "", SCAN_TO_JOB_BROKEN_OFF},
        {"scanmode:direct", DRX_SCAN_STATUS_IMAGE + 1, DRX_FRONT, "new "},
        {"scanmode:direct", DRX_SCAN_STATUS_CHECK_SETTINGS, DRX_FRONT, "new "},
        {"duplex:on", DRX_SCAN_STATUS_IMAGE + 1, DRX_FRONT, "", SCAN_TO_JOB_BROKEN_OFF},
        {"duplex:on", DRX_SCAN_STATUS_IMAGE + 1, DRX_BACK, "new new "},
    };
    const std::string plain = request.settings + "+";
    for (const auto &each : CASES) {
        SCOPED_TRACE(each.settings + std::string(" ") + std::to_string(each.status));
        // The address of the case minus that of the array is its index, so the cases use the
        // folders job0, job1 and so on and each begins with an empty job.
        store = img_store_open(folder / ("job" + std::to_string(&each - CASES))).store;
        request.settings = plain + each.settings;
        scanner.press(each.status == DRX_SCAN_STATUS_SCAN ? "delay:100" : "delay:0");
        std::jthread stopping;
        // This stops the scan from inside its own status callback, at an exact status and side,
        // which makes the moment the same in every run.
        drx_scan_set_callback(*engine, DRX_STATUS_FUNC, [&](drx_scan_engine &now) {
            if (now.status_code == DRX_SCAN_STATUS_SCAN && each.status == DRX_SCAN_STATUS_SCAN)
                stopping = std::jthread([&now] {
                    std::this_thread::sleep_for(100ms); // the sheet moves
                    drx_scan_stop(now);
                });
            else if (now.status_code == each.status && now.side == each.side)
                drx_scan_stop(now);
            return 0;
        });
        EXPECT_EQ(scan({}), each.end);
        EXPECT_EQ(pages(), each.pages);
    }
}

TEST_F(scan_into_job, a_sheet_replaces_a_whole_sheet_from_any_of_its_pages)
{
    // Stores the page's own image and info again as a virtual rescan, so its bytes stay the same
    // but it has a further version. A page changed like this must still be recognised as part of
    // its sheet.
    const auto correct = [this](int slot) {
        std::vector<img_put> files;
        for (const int typ : {PUT_IMAGE, PUT_INFO}) {
            const std::string old = read_text(img_put_place(store->paths, typ, img_mng_gen_file_id(slot)));
            files.push_back({.typ = typ, .file = folder.file(std::to_string(typ), old), .scan_time = 1});
        }
        const auto page = img_transaction::begin(store, PUT_VIRTUAL_RESCAN, slot);
        ASSERT_EQ(page->new_image(IMG_TYPE_JFIF), 0);
        for (const img_put &file : files)
            ASSERT_EQ(page->put_data(file), 0);
        ASSERT_EQ(page->commit(), 0);
    };
    const std::string plain = request.settings;
    // The number is that of the pages from one sheet, whether they come from sides, from splitting
    // or from regions. The last row has two regions on each of two sides, which makes four.
    const struct {
        const char *settings;
        int pages;
        std::vector<std::string> regions = {}, front = {}, back = {}; // of the scan tool
    } CASES[] = {
        {"+duplex:on", 2},
        {"+splitting:auto+duplex:off", 2},
        {"+splitting:auto+splitting_startpage:right+duplex:on", 4},
        {"+splitting:off+duplex:off", 2, {"image_w:300", "image_w:400"}},
        {"+splitting:off+duplex:on", 4, {}, {"image_w:300", "image_w:400"}, {"image_w:300", "image_w:400"}},
    };
    for (const auto &[settings, pages, regions, front, back] : CASES) {
        store = img_store_open(folder / settings).store;
        put(IMG_TYPE_JPEG);
        request.settings = plain + settings;
        request.regions = regions;
        request.front = front;
        request.back = back;
        request.count = 2;
        EXPECT_EQ(scan({}), SCAN_TO_JOB_DONE);
        request.count = 1;
        // Position 1 is the page put in by hand; behind it stand two sheets. With two pages each,
        // positions 2 to 5 are tried in turn, each as the page the new scan is aimed at.
        for (int position = 2; position <= 1 + 2 * pages; ++position) {
            const int slot = file_list_nth(*store->list, position);
            correct(slot);
            const std::vector<std::string> old = pictures();
            ASSERT_EQ(old.size(), size_t(1 + 2 * pages)) << settings;
            EXPECT_EQ(scan({.place = {.mode = PUT_REPLACE, .slot = slot}}), SCAN_TO_JOB_DONE);
            const std::vector<std::string> now = pictures();
            ASSERT_EQ(now.size(), old.size()) << settings << position;
            // A page must differ exactly if it belongs to the sheet that was aimed at. With two
            // pages to a sheet and position 4, (4 - 2) / 2 is 1, which matches the indexes 3 and
            // 4. Index 0 needs its own condition, because (0 - 1) / 2 is 0 in integer division and
            // would count as the first sheet.
            for (int at = 0; at < int(now.size()); ++at)
                EXPECT_EQ(now[size_t(at)] != old[size_t(at)],
                          at > 0 && (at - 1) / pages == (position - 2) / pages)
                    << settings << position << "," << at;
        }
    }
}

// A blank back was deleted, or the first scan had one side only.
TEST_F(scan_into_job, a_sheet_with_more_pages_than_the_old_one_costs_no_other_page)
{
    const std::string plain = request.settings;
    request.settings = plain + "+duplex:on";
    request.count = 3;
    EXPECT_EQ(scan({}), SCAN_TO_JOB_DONE);
    // Six pages F B F B F B lose slots 2 and 3. What remains is the front of the first sheet, the
    // back of the second and the whole third sheet.
    for (const int slot : {2, 3}) // what is left of two sheets stands side by side
        EXPECT_EQ(img_mng_del(store, slot), 0);
    request.count = 2;
    const std::vector<std::string> old = pictures(); // F B F B
    EXPECT_EQ(scan({.place = {.mode = PUT_REPLACE, .slot = 1}}), SCAN_TO_JOB_DONE);
    const std::vector<std::string> now = pictures();
    ASSERT_EQ(now.size(), 6u);
    // Each of the two new sheets replaces one page that was left over and brings two, so four
    // pages become six. The neighbouring front and back must not be taken for one sheet, and the
    // third sheet moves to indexes 4 and 5 unchanged.
    EXPECT_TRUE(
        std::ranges::none_of(now, [&](const auto &each) { return each == old[0] || each == old[1]; }));
    EXPECT_TRUE(now[4] == old[2] && now[5] == old[3]);
}

// Each of two programs has a scanner of its own, and both number their files from 0.
TEST_F(scan_into_job, two_programs_do_not_get_each_others_pictures)
{
    const scanner_sim scanner_of_other;
    const std::shared_ptr<img_store> store_of_other = img_store_open(folder / "job").store;
    const auto other = drx_scan_new(nullptr, nullptr);
    // The copy keeps the same directory and prefix, so both engines write files with the same
    // names to the same place. The other resolution gives its pages another width, by which they
    // are told apart below.
    scan_request its_request = request;
    its_request.host = scanner_of_other.address();
    its_request.settings = "dpi:100+fileformat:jpeg";
    request.count = its_request.count = 20;
    EXPECT_EQ(scan_to_job_follow(*other, {.store = store_of_other}), 0);
    EXPECT_EQ(scan_start(*other, its_request), 0);
    EXPECT_EQ(scan({}), SCAN_TO_JOB_DONE);
    // scan() has joined only the fixture's own engine; the other one may still be storing pages.
    drx_scan_wait(*other);

    std::set<std::string> pictures;
    std::map<int, int> pages; // by their width
    file_list_foreach(*store->list, 0, [&](int slot, const std::string &) {
        const std::string image = store->paths.file(IMAGE_FILE, img_mng_gen_file_id(slot)),
                          preview = store->paths.file(PREVIEW_FILE, img_mng_gen_file_id(slot));
        pictures.insert(read_text(image));
        ++pages[clv_img_check_get_wh(image.c_str()).width];
        EXPECT_GT(read_text(preview).size(), 100u);
        return 0;
    });
    // The set holds whole file contents, so 40 entries mean that no picture was lost or stored
    // twice. The map then shows 20 pages of each width.
    EXPECT_EQ(pictures.size(), 40u);
    EXPECT_THAT(pages, ElementsAre(Pair(_, 20), Pair(_, 20)));
}

TEST_F(scan_into_job, keeps_the_files_of_a_page_that_cannot_be_stored)
{
    put(IMG_TYPE_JPEG);
    const std::string images = store->paths.capture + "/images/0000";
    // An ordinary file takes the place of the image folder, so no image can be created below that
    // path.
    std::filesystem::rename(images, images + "-away");
    folder.file("job/images/0000", "no folder");
    EXPECT_EQ(scan({}), SCAN_TO_JOB_NOT_STORED);
    std::string left;
    for (const std::string &file : dir_list_rec(request.directory.c_str()))
        left += read_text(request.directory + "/" + file);
    // What was scanned still lies in the scan folder, with its content, although no page was made
    // of it.
    EXPECT_GT(left.size(), 1000u);
    // The folder has to be back in place before pages() can read the image of the old page.
    std::filesystem::remove(images);
    std::filesystem::rename(images + "-away", images);
    EXPECT_EQ(pages(), "old ");
}
