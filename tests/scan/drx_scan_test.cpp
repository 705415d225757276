/*
 * Runs the scan engine against a simulated scanner and checks the files it leaves, the errors it
 * reports and the order of its callbacks. A run goes on in the background: start() begins it, the
 * stop callback releases a semaphore and end() waits for that, after which the results can be
 * read. The error callback collects codes in a list that start() empties. Parameters, callbacks
 * and files outlast a run, so they have to be cleared where cases must not mix.
 */
#include "config/kvn_cfg.h"
#include "foundation/clv_dir.h"
#include "image/clv_img_check.h"
#include "net/reply_server.h"
#include "platform/gui_call.h"
#include "scan/drx_scan.h"
#include "scanner_sim.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <semaphore>

using namespace testing;
using namespace std::chrono_literals;

namespace
{
// Three files for each image; the counts of six below are two images.
constexpr unsigned USUAL = DRX_SCAN | DRX_SCAN_IMAGE | DRX_SCAN_PREVIEW | DRX_SCAN_INFO;

// An engine at a simulated scanner, with all files in one folder.
class drx_scans : public Test
{
protected:
    drx_scans()
    {
        drx_scan_set_tmp_dir(*engine, folder.path().c_str());
        // A test that sets its own DRX_STOP_FUNC takes this one's place and must release ended
        // itself, or end() waits its 100 seconds and fails.
        on(DRX_STOP_FUNC, [this](drx_scan_engine &) {
            ended.release();
            return 0;
        });
        on(DRX_ERROR_FUNC, [this](drx_scan_engine &now) {
            errors.push_back(now.error_code);
            return 0;
        });
    }

    void on(int type, const drx_scan_callback &callback)
    {
        ASSERT_EQ(drx_scan_set_callback(*engine, type, callback), 0);
    }
    void start(unsigned mode = USUAL, int number = 1)
    {
        errors.clear();
        ASSERT_EQ(drx_scan_start(*engine, number, mode), 0);
    }
    // Takes one release, also one that came before the call; the limit makes a run that hangs fail
    // instead of holding up all tests.
    void end() { ASSERT_TRUE(ended.try_acquire_for(100s)); }
    void run(unsigned mode = USUAL, int number = 1)
    {
        start(mode, number);
        end();
    }

    std::vector<std::string> files() const
    {
        std::vector<std::string> names = dir_list(folder.path().c_str());
        std::ranges::sort(names);
        return names;
    }
    int count(const char *ending) const { return int(dir_list(folder.path().c_str(), ending).size()); }
    void delete_files() const
    {
        for (const std::string &each : files())
            std::filesystem::remove(folder / each);
    }
    // A value of an info file, read as the image manager does.
    std::string info(const std::string &name, const char *key) const
    {
        // A file that can't be read and a missing key both give "none"; numbers become decimal
        // text, so callers can compare either type in the same way.
        auto cfg = kvn_cfg_from_mem(read_text(folder / name));
        kvn_cfg_item *item = cfg ? kvn_cfg_search_item(cfg->root, key) : nullptr;
        if (!item)
            return "none";
        return item->type == KVN_CFG_TYP_INT ? std::to_string(kvn_cfg_id_get_int(cfg->root, key, -1))
                                             : kvn_cfg_id_get_str(cfg->root, key, "none");
    }

    // The order matters: the engine takes its address from scanner, and both scanner and folder
    // are destroyed after it.
    scanner_sim scanner;
    temp_folder folder;
    std::unique_ptr<drx_scan_engine> engine = drx_scan_new(scanner.address().c_str(), nullptr);
    std::counting_semaphore<> ended{0};
    std::vector<int> errors;
};
} // namespace

TEST_F(drx_scans, leave_an_image_for_each_side_half_region_and_sheet)
{
    // In sides "102" is the back, an unsplit page and the second parameter set. A count of 0 gives
    // one sheet. Scan parameter sets multiply the batch: "in turn" has two of them and a count of
    // 2, hence four images.
    const struct {
        const char *name;
        std::vector<const char *> scan, image, front, back;
        int count;
        unsigned mode;
        std::vector<std::string> sides; // "<side><split page><parameter set>" of each image
    } CASES[] = {
        {"single", {}, {}, {}, {}, 0, 0, {"000"}},
        {"duplex", {"duplex:on"}, {}, {}, {}, 0, 0, {"000", "100"}},
        {"split", {"splitting:auto"}, {}, {}, {}, 0, 0, {"010", "020"}},
        {"from the right",
         {"splitting:auto+splitting_startpage:right+duplex:on"},
         {},
         {},
         {},
         0,
         0,
         {"020", "120", "010", "110"}},
        {"batch", {"dpi:75"}, {}, {}, {}, 10, 0, std::vector<std::string>(10, "000")},
        {"in turn", {"dpi:75", "dpi:100"}, {}, {}, {}, 2, 0, std::vector<std::string>(4, "000")},
        {"regions",
         {"dpi:100"},
         {"dpi:75", "parameter; settings dpi:100; back;"},
         {},
         {},
         2,
         0,
         {"001", "102", "001", "102"}},
        {"fronts", {"duplex:on"}, {}, {"dpi:75", "dpi:100"}, {"dpi:150"}, 0, 0, {"001", "101", "002", "102"}},
        {"continuous",
         {"scanmode:continuous"},
         {},
         {},
         {},
         1,
         DRX_SCAN_CONTINUOUS,
         std::vector<std::string>(5, "000")},
    };
    for (const auto &each : CASES) {
        SCOPED_TRACE(each.name);
        delete_files();
        scanner.press("forget");
        // Drops the parameters of the case before, which would otherwise add up. The callbacks and
        // the folder from the constructor have to survive it, as end() and files() rely on them.
        ASSERT_EQ(drx_scan_reset(*engine), 0);
        for (const char *text : each.scan)
            drx_scan_add_par_scan(*engine, text);
        for (const char *text : each.image)
            drx_scan_add_par_image(*engine, text);
        for (const char *text : each.front)
            drx_scan_add_par_image_front(*engine, text);
        for (const char *text : each.back)
            drx_scan_add_par_image_back(*engine, text);
        drx_scan_set_scan_count(*engine, each.count);
        run(USUAL | each.mode);
        EXPECT_THAT(errors, IsEmpty());
        std::vector<std::string> expected, sides;
        for (size_t number = 1; number <= each.sides.size(); ++number)
            for (const char *kind : {"image", "info", "preview"}) {
                char name[32];
                snprintf(name, sizeof name, "%05zu.%s", number, kind);
                expected.push_back(name);
                if (kind != std::string("info"))
                    EXPECT_GT(clv_img_check_get_wh((folder / name).c_str()).width, 0) << name;
                else
                    sides.push_back(info(name, "side") + info(name, "split_page") +
                                    info(name, "masking_counter"));
            }
        EXPECT_EQ(files(), expected);
        EXPECT_EQ(sides, each.sides);
    }
}

TEST_F(drx_scans, call_back_at_each_step_and_wait_for_the_answer)
{
    std::vector<std::string> steps;
    const struct {
        int type;
        const char *name;
    } NAMES[] = {
        {DRX_START_FUNC, "start"},
        {DRX_SET_PAR, "set"},
        {DRX_SCAN_SEQ_START_FUNC, "scan{"},
        {DRX_SCAN_BEFORE_SCAN, "before scan"},
        {DRX_SCAN_AFTER_SCAN, "after scan"},
        {DRX_SEQ_START_FUNC, "image{"},
        {DRX_AFTER_CHECK_PREVIEW_FUNC, "preview is ready"},
        {DRX_AFTER_CHECK_IMAGE_FUNC, "image is ready"},
        {DRX_BEFORE_PREVIEW_FUNC, "before preview"},
        {DRX_AFTER_PREVIEW_FUNC, "preview"},
        {DRX_AFTER_CHECK_THUMBNAIL_FUNC, "thumbnail is ready"},
        {DRX_BEFORE_THUMBNAIL_FUNC, "before thumbnail"},
        {DRX_AFTER_THUMBNAIL_FUNC, "thumbnail"},
        {DRX_BEFORE_IMAGE_FUNC, "before image"},
        {DRX_AFTER_IMAGE_FUNC, "image"},
        {DRX_BEFORE_SPECIAL_FUNC, "before pdf"},
        {DRX_AFTER_SPECIAL_FUNC, "pdf"},
        {DRX_INFO_FUNC, "info"},
        {DRX_AFTER_INFO_FUNC, "after info"},
        {DRX_SEQ_END_FUNC, "}"},
        {DRX_SCAN_SEQ_END_FUNC, "}"},
    };
    // The callbacks keep a reference to the element of NAMES, which lives as long as the test; a
    // copy in the loop would be gone when they are called. The stop and error callbacks are
    // missing from the table because the fixture needs them.
    for (const auto &each : NAMES)
        on(each.type, [&steps, &each](drx_scan_engine &) {
            // Gives an engine that did not wait for the answer time to get ahead, which would
            // upset the order.
            std::this_thread::sleep_for(1ms);
            steps.push_back(each.name);
            return 0;
        });
    drx_scan_add_par_scan(*engine, "fileformat:pdf+colormode:lineart");
    drx_scan_set_check_w_h(*engine, true);
    run(USUAL | DRX_SCAN_THUMBNAIL | DRX_SCAN_KVN);
    EXPECT_THAT(errors, IsEmpty());
    EXPECT_THAT(steps, ElementsAre("start", "set", "scan{", "before scan", "after scan", "image{",
                                   "preview is ready", "image is ready", "before preview", "preview",
                                   "thumbnail is ready", "before thumbnail", "thumbnail", "before image",
                                   "image", "before pdf", "pdf", "info", "after info", "}", "}"));
    EXPECT_THAT(files(),
                ElementsAre("00001.image", "00001.info", "00001.pdf", "00001.preview", "00001.thumbnail"));
    EXPECT_EQ(clv_img_check_get_wh((folder / "00001.image").c_str()).bits, 1);
    EXPECT_THAT(read_text(folder / "00001.pdf"), StartsWith("%PDF"));
    EXPECT_EQ(info("00001.info", "format"), "pdf");

    // Each of these ends the run where it stands.
    for (int type :
         {DRX_START_FUNC, DRX_SET_PAR, DRX_SEQ_START_FUNC, DRX_AFTER_IMAGE_FUNC, DRX_AFTER_INFO_FUNC}) {
        on(type, [](drx_scan_engine &) { return 77; });
        run();
        // The run ends with any of these, but 77 is reported as an error only after the image; the
        // other four stop it quietly.
        EXPECT_EQ(errors, type == DRX_AFTER_IMAGE_FUNC ? std::vector<int>{77} : std::vector<int>()) << type;
        EXPECT_EQ(engine->image_number, 1) << type;
        on(type, nullptr);
    }
    // The assignment also sets the engine's error code, and with that the same callback that was
    // quiet above does report an error.
    on(DRX_SEQ_START_FUNC, [](drx_scan_engine &now) { return now.error_code = DRX_API_ERR_INTERUPTED; });
    run();
    EXPECT_THAT(errors, ElementsAre(DRX_API_ERR_INTERUPTED));
}

TEST_F(drx_scans, stop_at_an_error_with_all_pages_before_it)
{
    std::string text;
    // Takes the place of the fixture's callback, so it has to collect the codes too.
    on(DRX_ERROR_FUNC, [&](drx_scan_engine &now) {
        errors.push_back(now.error_code);
        text = drx_scan_build_status_text(now, "Error");
        return 0;
    });
    // Only images are sent there; previews and infos stay in the main folder, where count() finds
    // them.
    drx_scan_set_capture_dir(*engine, (folder / "pages").c_str(), DRX_SCAN_KIND_IMAGE);
    drx_scan_set_prefix(*engine, "kvn-");
    drx_scan_set_scan_count(*engine, 10);
    scanner.press("fault:paperjam+fault_after:4+fault_count:1");
    run();
    EXPECT_THAT(errors, ElementsAre(DRX_ERR_PAPERJAM));
    EXPECT_EQ(text, "Error:\nPaper jam\nOpen the cover and take the sheet out");
    EXPECT_THAT(
        dir_list((folder / "pages").c_str()),
        UnorderedElementsAre("kvn-00001.image", "kvn-00002.image", "kvn-00003.image", "kvn-00004.image"));
    EXPECT_EQ(count(".preview"), 4);
    EXPECT_EQ(count(".info"), 4);
    // A number of -1 goes on behind the last image: 4 and 10 make the 14 below, while a start at 1
    // would have written over the first four.
    run(USUAL, -1);
    EXPECT_THAT(errors, IsEmpty());
    EXPECT_EQ(dir_list((folder / "pages").c_str()).size(), 14u);
}

TEST_F(drx_scans, notice_what_the_scanner_makes_of_the_settings)
{
    // Two independent checks: checks compares what the scanner holds with what was asked and lists
    // it as get:set, here 100 for a wanted 1234; pedantic yields DRX_ERR_WRONG_SET without such a
    // list. With neither, the run goes through.
    const struct {
        const char *scan, *list;
        bool pedantic, checks;
        std::vector<int> errors;
        std::vector<std::string> differences;
    } CASES[] = {
        {"dpi:75", "dpi:100", false, true, {}, {}}, // the later one holds
        {"dpi:1234", nullptr, false, true, {DRX_API_ERR_SCANNER_PAR_DIFFER}, {"get:set", ">dpi< >100:1234<"}},
        {"dpi:1234", nullptr, false, false, {}, {}},
        {"dpi:1234", nullptr, true, false, {DRX_ERR_WRONG_SET}, {}},
        {"dpi:75", "dpi:1234", true, false, {DRX_ERR_WRONG_SET}, {}},
    };
    std::vector<std::string> differences;
    on(DRX_DEBUG_FUNC, [&](drx_scan_engine &now) {
        differences = now.differences;
        return 0;
    });
    for (const auto &each : CASES) {
        differences.clear();
        drx_scan_del_par_all(*engine);
        drx_scan_add_par_scan(*engine, each.scan);
        drx_scan_add_par_list(*engine, each.list);
        drx_scan_set_pedantic(*engine, each.pedantic);
        drx_scan_set_check_settings(*engine, each.checks);
        run();
        EXPECT_EQ(errors, each.errors) << each.scan;
        EXPECT_EQ(differences, each.differences) << each.scan;
    }
}

// The page of a book that has no second one; and a picture that takes its time.
TEST_F(drx_scans, take_the_half_that_is_there)
{
    drx_scan_add_par_scan(*engine, "splitting:auto");
    for (const char *times : {"1", "2"}) {
        delete_files();
        scanner.press(std::string("fault_at:check+fault:noimage+fault_count:") + times);
        run();
        EXPECT_THAT(errors, IsEmpty());
        EXPECT_THAT(files(), ElementsAre("00001.image", "00001.info", "00001.preview"));
        // The missing half is the first: the second gets image number 1, but keeps its split page
        // 2.
        EXPECT_EQ(info("00001.info", "split_page"), "2");
    }
    // With 0 neither half comes, and that is an error.
    scanner.press("fault_at:check+fault:noimage+fault_count:0");
    run();
    EXPECT_THAT(errors, ElementsAre(DRX_ERR_NO_IMAGE_AVAILABLE));
}

TEST_F(drx_scans, leave_no_piece_of_a_page)
{
    const struct {
        const char *fault;
        int error;
    } CASES[] = {{"cut", DRX_API_ERR_TCPIP_READ}, {"http500", 1500}, {"noimage", DRX_ERR_NO_IMAGE_AVAILABLE}};
    for (const auto &each : CASES) {
        scanner.press(std::string("fault_at:image+fault:") + each.fault);
        // Neither info nor preview is asked for, so any file found is a piece of the image.
        run(DRX_SCAN | DRX_SCAN_IMAGE);
        EXPECT_THAT(errors, ElementsAre(each.error)) << each.fault;
        EXPECT_THAT(files(), IsEmpty()) << each.fault;
    }
}

// Nobody would miss the page if this were only a warning.
TEST_F(drx_scans, take_a_warning_in_place_of_an_image_as_an_error)
{
    const struct {
        const char *reply;
        int error;
    } CASES[] = {{"Status: WARNING 144\n", DRX_WARN_SERVICE_WHITEBALANCE},
                 {"Status: WARNING 160\n", DRX_API_ERR_CT_IMAGE_REQUIRED},
                 {"Status: OK\n", DRX_API_ERR_CT_IMAGE_REQUIRED}};
    for (const auto &each : CASES) {
        // Answers everything but the image request with success, so the run gets that far. It is a
        // new server in each round, so the host is set again.
        reply_server other([&](const std::string &request) {
            return reply(request.find("/cgi/image") == request.npos ? "ID: 1\nStatus: OK\n" : each.reply);
        });
        drx_scan_set_host(*engine, other.address().c_str());
        run(DRX_SCAN | DRX_SCAN_IMAGE);
        EXPECT_THAT(errors, ElementsAre(each.error)) << each.reply;
        EXPECT_THAT(files(), IsEmpty());
    }
}

TEST_F(drx_scans, end_at_once_when_stopped_and_then_go_on_as_usual)
{
    std::binary_semaphore transfers(0);
    on(DRX_PROGRESS_FUNC, [&](drx_scan_engine &) {
        transfers.release();
        return 0;
    });
    // Kept to see afterwards that the stop flag and the progress function were taken back; a flag
    // left set could reach into the next run.
    auto connection = engine->drx;
    scanner.press("rate:5"); // for minutes
    start(DRX_SCAN | DRX_SCAN_IMAGE | DRX_SCAN_INFO | DRX_SCAN_PROGRESS);
    // From here the run is in the middle of a transfer, so a second start and a new prefix must
    // both be refused.
    ASSERT_TRUE(transfers.try_acquire_for(100s));
    EXPECT_EQ(drx_scan_start(*engine, 1, USUAL), DRX_SCAN_RUNNING);
    EXPECT_EQ(drx_scan_set_prefix(*engine, "other-"), DRX_SCAN_RUNNING);
    auto begin = std::chrono::steady_clock::now();
    drx_scan_stop(*engine);
    drx_scan_wait(*engine);
    EXPECT_FALSE(drx_scan_busy(*engine));
    // Uses up this run's release; left over, it would let the next run() return too early.
    end();
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 20s);
    EXPECT_THAT(errors, ElementsAre(DRX_ERR_STOP_PRESSED));
    EXPECT_THAT(files(), IsEmpty());
    EXPECT_FALSE(drx_get_stop(*connection));
    EXPECT_FALSE(connection->progress);

    scanner.press("rate:0");
    on(DRX_PROGRESS_FUNC, nullptr);
    run();
    EXPECT_THAT(errors, IsEmpty());
    // No name begins with "other-", so the refused prefix was not kept either.
    EXPECT_THAT(files(), ElementsAre("00001.image", "00001.info", "00001.preview"));
}

TEST_F(drx_scans, can_be_stopped_at_any_moment)
{
    scanner.press("delay:1");
    drx_scan_set_scan_count(*engine, 2);
    auto begin = std::chrono::steady_clock::now();
    run();
    // The time of an undisturbed run sets the moments of the stops: with 1.5 s they come at 0, 0.1
    // and so on up to 1.4 s.
    std::chrono::duration<double> whole = std::chrono::steady_clock::now() - begin;
    constexpr int STOPS = 15;
    for (int stop = 0; stop < STOPS; ++stop) {
        delete_files();
        start();
        std::this_thread::sleep_for(whole * stop / STOPS);
        bool is_soft = stop % 3 == 0;
        is_soft ? drx_scan_soft_stop(*engine) : drx_scan_stop(*engine);
        end();
        // A soft stop must report nothing. After a hard one the list may be empty, if the run was
        // already over, but whatever is in it must be DRX_ERR_STOP_PRESSED; taking the size from
        // errors allows both.
        std::vector<int> allowed(is_soft ? 0 : errors.size(), DRX_ERR_STOP_PRESSED);
        EXPECT_EQ(errors, allowed) << stop;
        for (const std::string &each : files())
            EXPECT_TRUE(each.ends_with(".info") || clv_img_check_get_wh((folder / each).c_str()).width > 0)
                << each;
        delete_files();
        run();
        ASSERT_THAT(errors, IsEmpty()) << stop;
        ASSERT_EQ(files().size(), 6u) << stop;
    }
}

// It takes connections, but says nothing any more: not to the scan, nor to the close.
TEST_F(drx_scans, can_be_stopped_when_the_scanner_hangs)
{
    std::binary_semaphore scanning(0);
    reply_server other([&](const std::string &request) {
        // Other requests are answered, so that the run comes as far as the scan; the test stops it
        // only once that request has arrived.
        if (request.find("/cgi/scan") == request.npos)
            return reply("ID: 1\nStatus: OK\n");
        scanning.release();
        return std::string();
    });
    drx_scan_set_host(*engine, other.address().c_str());
    start();
    ASSERT_TRUE(scanning.try_acquire_for(100s));
    drx_scan_stop(*engine);
    end();
    EXPECT_THAT(errors, ElementsAre(DRX_ERR_STOP_PRESSED));
}

// Nor does one hold him that takes its time for each answer.
TEST_F(drx_scans, end_at_once_when_a_slow_scanner_is_stopped_at_work)
{
    scanner.press("delay:1000");
    on(DRX_SCAN_BEFORE_SCAN, [&](drx_scan_engine &) {
        std::thread([&] {
            std::this_thread::sleep_for(200ms); // the sheet moves
            // Slowed down before the stop, so that whatever the scanner is asked from then on is
            // answered too late for the 20 seconds below.
            scanner.press("answer_time:60000");
            drx_scan_stop(*engine);
        }).detach();
        return 0;
    });
    const auto begin = std::chrono::steady_clock::now();
    run();
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 20s);
    EXPECT_THAT(errors, ElementsAre(DRX_ERR_STOP_PRESSED));
    scanner.press("answer_time:0");
}

TEST_F(drx_scans, can_end_the_scan_or_the_batch_and_keep_the_page)
{
    on(DRX_SCAN_BEFORE_SCAN, [](drx_scan_engine &now) {
        std::thread([&now] {
            std::this_thread::sleep_for(100ms); // now the scanner is at work
            // The count tells the two runs apart: 1 for the soft stop, 5 for the end of the batch.
            now.scan_count == 1 ? drx_scan_soft_stop(now) : drx_scan_batch_stop(now);
        }).detach();
        return 0;
    });
    scanner.press("delay:1000");
    drx_scan_set_scan_count(*engine, 1);
    auto begin = std::chrono::steady_clock::now();
    run();
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 9s); // of ten
    EXPECT_THAT(errors, IsEmpty());
    EXPECT_EQ(count(".image"), 1);

    scanner.press("delay:30");
    drx_scan_set_scan_count(*engine, 5);
    // Starts at number 2 to keep the first page; two images in all show that the batch of five
    // ended with the sheet at work.
    run(USUAL, 2);
    EXPECT_THAT(errors, IsEmpty());
    EXPECT_EQ(count(".image"), 2);
}

TEST_F(drx_scans, wait_for_the_button_and_between_sheets)
{
    std::vector<int> seconds;
    auto count_down = [&](drx_scan_engine &now) {
        seconds.push_back(now.status_code);
        return 0;
    };
    on(DRX_BATCH_START_DELAY_FUNC, count_down);
    on(DRX_BATCH_DELAY_FUNC, count_down);
    drx_scan_set_scan_count(*engine, 2);
    drx_scan_set_batch_start_wait(*engine, 2);
    drx_scan_set_batch_wait(*engine, 1);
    run();
    // The wait of 2 before the first sheet counts 2, 1; the wait of 1 between the sheets adds the
    // last 1. None follows the second sheet.
    EXPECT_THAT(seconds, ElementsAre(2, 1, 1));
    EXPECT_EQ(count(".image"), 2);

    drx_scan_set_scan_count(*engine, 1);
    start(USUAL | DRX_SCAN_EVENTS, 3);
    EXPECT_FALSE(ended.try_acquire_for(300ms));
    EXPECT_EQ(count(".image"), 2);
    scanner.press("start");
    end();
    EXPECT_EQ(count(".image"), 3);
}

TEST_F(drx_scans, wait_for_no_sheet_that_will_not_come)
{
    int seconds = 0;
    on(DRX_BATCH_DELAY_FUNC, [&](drx_scan_engine &now) {
        ++seconds;
        std::thread([&now] { drx_scan_batch_stop(now); }).detach();
        return 0;
    });
    drx_scan_set_scan_count(*engine, 5);
    drx_scan_set_batch_wait(*engine, 4);
    run();
    EXPECT_THAT(errors, IsEmpty());
    // Four waits of 4 would count 16; the stop in the first second leaves one.
    EXPECT_EQ(seconds, 1);
    EXPECT_EQ(count(".image"), 1);
}

TEST_F(drx_scans, can_follow_one_another_without_a_pause)
{
    std::string order;
    on(DRX_START_FUNC, [&](drx_scan_engine &) {
        order += '(';
        return 0;
    });
    on(DRX_STOP_FUNC, [&](drx_scan_engine &now) {
        // Ends the chain after two runs; without it each end would start another run.
        if (now.image_number < 3) {
            EXPECT_EQ(drx_scan_start(now, -1, USUAL), 0);
        }
        // Gives the new run time to begin too early: its bracket would then come before this one
        // closes.
        std::this_thread::sleep_for(20ms);
        order += ')';
        ended.release();
        return 0;
    });
    start();
    for (int runs = 0; runs < 2; ++runs)
        end();
    EXPECT_EQ(order, "()()");
    EXPECT_EQ(files().size(), 6u);
}

TEST_F(drx_scans, report_their_end_to_the_callback_they_began_with)
{
    std::binary_semaphore replaced(0);
    auto alive = std::make_shared<int>();
    std::weak_ptr<int> watched = alive;
    // The callback is the sole owner of alive, so watched expires once the last copy of it is
    // dropped. It waits until DRX_STOP_FUNC was replaced, and must still hold alive then.
    on(DRX_STOP_FUNC, [&, alive = std::move(alive)](drx_scan_engine &) {
        EXPECT_TRUE(replaced.try_acquire_for(100s));
        EXPECT_FALSE(watched.expired());
        ended.release();
        return 0;
    });
    start(DRX_SCAN);
    // Has to return while that callback still waits, or replaced would not be released in time.
    drx_scan_wait(*engine);
    on(DRX_STOP_FUNC, nullptr);
    replaced.release();
    end();
}

// The window closes while a page is on its way to it.
TEST_F(drx_scans, are_over_when_the_engine_is_gone)
{
    gui_call_begin();
    std::vector<int> steps;
    std::binary_semaphore under_way(0);
    for (int type : {DRX_AFTER_IMAGE_FUNC, DRX_STOP_FUNC})
        on(type, [&, type](drx_scan_engine &) {
            under_way.release();
            return gui_call([&] { steps.push_back(type); }) ? 0 : 1;
        });
    start();
    under_way.acquire();
    // Must not return before the run is over: the page was still on its way, yet both steps have
    // to be in the list. end() can't be used here, as this stop callback releases nothing for it.
    engine.reset();
    EXPECT_THAT(steps, ElementsAre(DRX_AFTER_IMAGE_FUNC, DRX_STOP_FUNC));
    gui_call_end();
}
