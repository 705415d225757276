#include "commands/activity.h"
#include "dialog/settings.h"
#include "dialog/user.h"
#include "imgmng/img_transaction.h"
#include "parameters/drx_par_req.h"
#include "scanner_sim.h"
#include "script-widgets/layout.h"
#include "script-widgets/scan_job.h"
#include "script/clv_status_signal.h"
#include "script/script_state.h"
#include "script/signal_command.h"

#include <filesystem>
#include <utility>

TEST(scan_thread, each_sheet_is_begun_delivered_and_committed)
{
    const settings program;
    KVN_ENV.path_drx_tmp = program.folder.path();
    const scanner_sim scanner;
    layout window(R"(item scan_thread { var_kvn_job = "job"; signal_begin = "begin"; signal_new_image = "new";
                                        signal_data = "data"; signal_commit = "commit"; signal_abort = "abort";
                                        signal_status = "status"; })");
    kvn_script_var_add(*window.script, "kvn-job-t", "job");
    const auto job = std::make_shared<scan_job>();
    job->host = scanner.address();
    kvn_script_var_set(*window.script, "kvn-job-t", "job", job);

    std::string heard, errors;
    bool has_ended = false, is_full = false;
    const auto hear = [&heard](const char *what) { return [&heard, what] { heard += what; }; };
    kvn_script_signal_follow(window.window, {{"begin", hear("b")},
                                             {"new", hear("n")},
                                             {"data",
                                              [&heard](const script_signal_call &call) {
                                                  const img_put *put = call.record.get<img_put>();
                                                  ASSERT_TRUE(put);
                                                  EXPECT_TRUE(std::filesystem::exists(put->file))
                                                      << put->file;
                                                  heard += std::to_string(put->typ);
                                              }},
                                             {"commit", [&] { return heard += "c ", is_full; }},
                                             {"status",
                                              [&errors](const script_signal_call &call) {
                                                  const auto *told = call.record.get<clv_status_record>();
                                                  if (told->flags & CLV_STATUS_ERROR)
                                                      errors += told->text;
                                              }},
                                             {"abort", hear("a ")}});
    kvn_script_signal_send("signal-setup");
    for (int run = 0; run < 2; ++run) {
        kvn_script_signal_send("signal-single-scan");
        ASSERT_TRUE(wait_until([&] {
            has_ended = heard.ends_with("c ") && activities() == 0;
            return has_ended;
        })) << heard;
        EXPECT_EQ(heard, "a bn234c ");
        heard.clear();
    }
    EXPECT_EQ(errors, "");

    drx_req other;
    drx_set_host(other, scanner.address().c_str());
    drx_open(other);
    EXPECT_EQ(drx_par_set(other, "duplex:on"), 0);
    drx_close(other);
    kvn_script_signal_send("signal-single-scan");
    EXPECT_TRUE(wait_until([&] { return heard.ends_with("c ") && activities() == 0; })) << heard;
    EXPECT_EQ(std::exchange(heard, ""), "a bn234n234c ");
    scanner.press("fault_at:image+fault_after:1+fault_count:1+fault:cut");
    kvn_script_signal_send("signal-single-scan");
    EXPECT_TRUE(wait_until([&] { return heard.size() > 2 && heard.ends_with("a ") && activities() == 0; }))
        << heard;
    EXPECT_EQ(std::exchange(heard, ""), "a bn234n2a ") << "no front without its back";
    EXPECT_NE(std::exchange(errors, ""), "");
    drx_open(other);
    EXPECT_EQ(drx_par_set(other, "duplex:off"), 0);
    drx_close(other);

    is_full = true;
    kvn_script_signal_send("signal-batch-scan");
    EXPECT_TRUE(wait_until([&] { return heard.ends_with("c a "); }));
    EXPECT_EQ(heard, "a bn234c a ") << "no page more is lost";
    EXPECT_NE(errors, "");
}

TEST(scan_thread, leaves_the_buttons_of_its_window_as_they_were)
{
    const settings program;
    KVN_ENV.path_drx_tmp = program.folder.path();
    for (const unsigned own : {STATE_NONE, STATE_VIEWER}) {
        script_signal_set_default_state(own);
        {
            const layout window("item scan_thread { }");
            kvn_script_signal_send("signal-single-scan"); // of a scanner that does not answer
            EXPECT_TRUE(wait_until([] { return activities() == 0; }));
        } // which waits for its last word
        EXPECT_TRUE(wait_until([] { return kvn_script_signal_get_current_state() != STATE_SCAN_ACTIVE; }));
        EXPECT_EQ(kvn_script_signal_get_current_state(), own == STATE_NONE ? STATE_SCAN_READY : own);
    }
}
