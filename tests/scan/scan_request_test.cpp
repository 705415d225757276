#include "config/kvn_env.h"
#include "config/kvn_sym.h"
#include "config/model_cfg.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_sym_file.h"
#include "image/clv_img_check.h"
#include "net/reply_server.h"
#include "scan/scan_message.h"
#include "scan/scan_request.h"
#include "scanner_sim.h"

#include <gmock/gmock.h>
#include <map>
#include <semaphore>

using namespace testing;
using namespace std::chrono_literals;

namespace
{
constexpr uint32_t TOLD = CLV_STATUS_DISPLAY | CLV_STATUS_INFO,
                   WARNED = CLV_STATUS_DISPLAY | CLV_STATUS_POPUP_OK | CLV_STATUS_WARNING,
                   FAILED = CLV_STATUS_DISPLAY | CLV_STATUS_POPUP_OK | CLV_STATUS_ERROR;

// An engine as a window has it. What is reported beside the steps of a scan is kept in `messages`.
class scan_window : public Test
{
protected:
    scan_window()
    {
        scan_message_follow(*engine, [this](const scan_message &message) {
            if (!(message.flags & CLV_STATUS_WORK))
                messages.push_back(message);
            if (message.scan == scan_message::WAITS)
                waits.release();
        });
        on(DRX_STOP_FUNC, [this](drx_scan_engine &) {
            ended.release();
            return 0;
        });
    }

    void on(int type, const drx_scan_callback &callback)
    {
        ASSERT_EQ(drx_scan_set_callback(*engine, type, callback), 0);
    }
    void scan(int count = 1)
    {
        messages.clear();
        request.count = count;
        ASSERT_EQ(scan_start(*engine, request), 0);
        ASSERT_TRUE(ended.try_acquire_for(100s));
    }

    // The files of all pages, with what is in them.
    std::map<std::string, std::string> files() const
    {
        std::map<std::string, std::string> all;
        for (const std::string &name : dir_list(folder.path().c_str()))
            all[name] = read_text(folder / name);
        return all;
    }

    scanner_sim scanner;
    temp_folder folder;
    std::vector<scan_message> messages;
    std::counting_semaphore<> waits{0}; // the scanner, for its start button
    std::counting_semaphore<> ended{0};
    std::unique_ptr<drx_scan_engine> engine = drx_scan_new(nullptr, nullptr);
    scan_request request{
        .host = scanner.address(), .settings = "dpi:75", .directory = folder.path(), .prefix = "kvn-"};
};

// The messages of a run by their texts, flags and what they do to it.
auto message_is(const std::string &text, uint32_t flags, int scan)
{
    return AllOf(Field(&scan_message::text, text), Field(&scan_message::flags, flags),
                 Field(&scan_message::scan, scan));
}
} // namespace

// Of a batch of four, with something that goes wrong at the third page.
TEST_F(scan_window, tells_what_went_wrong_and_keeps_each_page_it_got)
{
    const struct {
        const char *fault, *text;
        uint32_t flags;
        size_t pages;
    } CASES[] = {
        {"paperjam", "Scanner Error 00018: Paper jam", FAILED, 2},
        {"nopaper", "Scanner Error 00015: Invalid picking", FAILED, 2},
        {"cover", "Scanner Error:\nThe cover is open\nPlease close it", FAILED, 2},
        {"cut+fault_at:image", "API Error 01015: TCP/IP read", FAILED, 2},
        {"whitebalance", "Scanner Warning 00144: Light level is low:\nThe white balance is old\n", WARNED, 4},
        {"lost", nullptr, 0, 4}, // another session is opened
    };
    std::map<std::string, std::string> before;
    for (const auto &each : CASES) {
        SCOPED_TRACE(each.fault);
        scanner.press("fault_at:default+fault_after:2+fault_count:1+fault:" + std::string(each.fault));
        scan(4);
        if (each.text)
            EXPECT_THAT(messages,
                        ElementsAre(message_is(each.text, each.flags,
                                               each.pages < 4 ? scan_message::ENDS : scan_message::GOES_ON)));
        else
            EXPECT_THAT(messages, IsEmpty());
        scanner.press("fault:none");
        scan(); // as the user does once the scanner is all right again
        EXPECT_THAT(messages, IsEmpty());

        std::map<std::string, std::string> after = files();
        size_t images = 0;
        for (const auto &[name, content] : after)
            if (name.ends_with(".image") && !before.contains(name)) {
                EXPECT_GT(clv_img_check_get_wh((folder / name).c_str()).width, 0) << name;
                ++images;
            }
        EXPECT_EQ(images, each.pages + 1);
        for (const auto &[name, content] : before)
            EXPECT_TRUE(after[name] == content) << name << " was replaced";
        before = std::move(after);
    }
}

TEST_F(scan_window, keeps_the_pages_when_the_scanner_is_gone)
{
    on(DRX_SEQ_END_FUNC, [&](drx_scan_engine &now) {
        if (now.image_count == 2)
            scanner.stop();
        return 0;
    });
    scan(4);
    EXPECT_THAT(messages, ElementsAre(message_is("API Error 01012: Network connection failed", FAILED,
                                                 scan_message::ENDS)));
    std::map<std::string, std::string> pages = files();
    EXPECT_EQ(pages.size(), 6u);

    scanner_sim other;
    request.host = other.address();
    scan();
    EXPECT_THAT(messages, IsEmpty());
    EXPECT_THAT(files(), IsSupersetOf(pages));
    EXPECT_EQ(files().size(), 9u);

    // The program starts anew; and a window that only looks at its pictures.
    auto next = drx_scan_new(nullptr, nullptr);
    for (int first_number : {-1, 0}) {
        pages = files();
        request.first_number = first_number;
        ASSERT_EQ(scan_start(*next, request), 0);
        drx_scan_wait(*next);
        EXPECT_EQ(files().size(), 12u);
        EXPECT_EQ(files()["kvn-00000.image"] == pages["kvn-00000.image"], first_number == -1);
    }
}

TEST_F(scan_window, tells_that_the_scanner_waits_and_that_it_was_stopped)
{
    request.settings = "scanmode:wait+dpi:75";
    on(DRX_SCAN_BEFORE_SCAN, [&](drx_scan_engine &now) {
        if (now.image_count == 1)
            drx_scan_stop(now);
        else
            std::thread([&] {
                waits.acquire();
                scanner.press("start");
            }).detach();
        return 0;
    });
    scan(2);
    ASSERT_GE(messages.size(), 2u);
    EXPECT_THAT(messages.front(),
                message_is("Press START button or insert document", TOLD, scan_message::WAITS));
    EXPECT_THAT(messages.back(), message_is("STOP button pressed", TOLD, scan_message::ENDS));
    EXPECT_EQ(files().size(), 3u);
}

// A soft stop keeps the picture of a scan that has begun. Here none has.
TEST_F(scan_window, a_soft_stop_before_the_start_button_is_no_error)
{
    request.settings = "scanmode:wait+dpi:75";
    std::jthread stopping;
    on(DRX_SCAN_BEFORE_SCAN, [&](drx_scan_engine &now) {
        stopping = std::jthread([&] {
            waits.acquire();
            drx_scan_soft_stop(now);
        });
        return 0;
    });
    scan();
    EXPECT_THAT(messages.back(), message_is("STOP button pressed", TOLD, scan_message::ENDS));
    EXPECT_THAT(files(), IsEmpty());
}

TEST_F(scan_window, hands_over_all_that_the_engine_needs_and_nothing_of_the_last_start)
{
    KVN_ENV.sym = kvn_sym_open((folder / "variables").c_str(), LOCK_MODE_NONE);
    kvn_env_volatile_set(SYM_STRING, "WORKSTATION_ID", "desk 7");
    request.settings = "duplex:on+dpi:75";
    request.regions = {"image_w:100", "", "image_w:200"};
    request.application = "Korvane";
    request.user = "Ada";
    request.info = {{"user_name", "p. 12"}};
    scan();
    EXPECT_THAT(messages, IsEmpty());
    EXPECT_EQ(files().size(), 6u);
    std::string info = files()["kvn-00001.info"];
    for (const char *line : {"workstation_id \"desk 7\"", "application \"Korvane 6.02.43\"",
                             "kvn_capture_user \"Ada\"", "user_name \"p. 12\""})
        EXPECT_THAT(info, HasSubstr(line));
    EXPECT_THAT(scanner.requests(), Contains(HasSubstr("AppViewer+Viewer:ref")));

    // The page comes once more, from a scanner model without a viewer.
    size_t asked = scanner.requests().size();
    model_cfg_refresh_scanner_viewer = false;
    request = {.settings = "duplex:off", .directory = folder.path(), .prefix = "tool-"};
    scan();
    EXPECT_THAT(messages, IsEmpty());
    EXPECT_THAT(files(), AllOf(SizeIs(9), Contains(Key("tool-00000.info"))));
    EXPECT_THAT(files()["tool-00000.info"], Not(AnyOf(HasSubstr("Korvane"), HasSubstr("p. 12"))));
    auto requests = scanner.requests();
    requests.erase(requests.begin(), requests.begin() + long(asked));
    EXPECT_THAT(requests, Not(Contains(AnyOf(HasSubstr("AppViewer"), HasSubstr("drxinfo")))));
}

// The user may change his mind between two scans.
TEST_F(scan_window, heeds_which_warnings_are_off)
{
    reply_server lamp([](const std::string &asked) {
        return reply(asked.find("/cgi/scan") == asked.npos ? "ID: 1\nStatus: OK\n"
                                                           : "Status: WARNING 148 Lamp Old\n");
    });
    request.host = lamp.address();
    request.mode = DRX_SCAN;
    KVN_ENV.sym = kvn_sym_open((folder / "variables").c_str(), LOCK_MODE_NONE);
    for (uint32_t off : {0u, 1u, 0u}) {
        KVN_ENV.warnings_off = off;
        scan();
        EXPECT_EQ(messages.size(), off ? 0u : 1u);
    }
}

TEST_F(scan_window, is_busy_until_its_stop_callback_has_returned)
{
    request.activity = ACTIVE_QUICK_SCAN;
    on(DRX_START_FUNC, [&](drx_scan_engine &now) {
        EXPECT_EQ(scan_start(now, {}), DRX_SCAN_RUNNING);
        return 0;
    });
    std::binary_semaphore stopping(0), next(0);
    on(DRX_STOP_FUNC, [&](drx_scan_engine &) {
        EXPECT_EQ(activities(), ACTIVE_QUICK_SCAN);
        stopping.release();
        next.acquire();
        return 0;
    });
    ASSERT_EQ(scan_start(*engine, request), 0);
    stopping.acquire();
    ASSERT_EQ(scan_start(*engine, request), 0); // before the window has done with the last run
    next.release();
    stopping.acquire();
    EXPECT_EQ(activities(), ACTIVE_QUICK_SCAN);
    next.release();
    engine.reset();
    EXPECT_EQ(activities(), 0u);
    EXPECT_EQ(files().size(), 6u);
    EXPECT_EQ(scan_message_refused(DRX_SCAN_RUNNING).text, "Scan active");
}
