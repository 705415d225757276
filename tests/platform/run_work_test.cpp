/*
 * Checks what becomes of an exception that leaves a piece of work. A worker and a worker_pool hand
 * it to the handler set by run_work_set_failed and go on with the next piece, while at_once throws
 * it again in the caller and tells the handler nothing. The fixture sets the handler and counts
 * its calls.
 */
#include "platform/run_work.h"

#include "platform/at_once.h"
#include "platform/gui_call.h"
#include "platform/worker.h"
#include "platform/worker_pool.h"

#include <glib.h>
#include <gtest/gtest.h>

#include <atomic>
#include <latch>
#include <stdexcept>

namespace
{

// Work that has forgotten what may happen.
[[noreturn]] void throws() { throw std::runtime_error("the disk has gone"); }

struct thrown_work : testing::Test {
    thrown_work()
    {
        run_work_set_failed([this](const std::exception &fault) {
            EXPECT_STREQ(fault.what(), "the disk has gone");
            ++told;
        });
    }
    // Atomic, as faults come up on other threads than the one that reads the count.
    std::atomic<int> told = 0;
};

// A result that is neither a number nor a text: its error has to become 1 when the work throws.
struct answer {
    int error = 0;
    std::string text;
};

} // namespace

TEST_F(thrown_work, of_a_window_is_told_and_shown_as_a_failure)
{
    gui_call_begin();
    worker background;
    int number = 0, error = 0, shown = 0;
    background.run([](const std::stop_token &) -> int { throws(); }, [&](int result) { number = result; });
    background.run([](const std::stop_token &) -> answer { throws(); },
                   [&](const answer &result) { error = result.error; });
    background.run([](const std::stop_token &) -> std::string { throws(); },
                   [&](const std::string &result) { shown += result.empty(); });
    background.run([](const std::stop_token &) { return 7; }, [&](int result) { shown += result; });
    // The empty string adds 1 and the last piece 7. As results are shown in order, 8 means that
    // the first two have been shown as well.
    while (shown != 8)
        g_main_context_iteration(nullptr, FALSE);
    EXPECT_EQ(number, 1);
    EXPECT_EQ(error, 1);
    EXPECT_EQ(told, 3);
}

TEST_F(thrown_work, of_a_pool_leaves_the_others_alone)
{
    std::latch done(3);
    worker_pool pool(2);
    // Three throwing pieces for two threads: if each fault cost a thread, none would be left to
    // count the latch down.
    for (int i = 0; i < 3; ++i) {
        pool.run(throws);
        pool.run([&done] { done.count_down(); });
    }
    done.wait();
    // The last count may come while the other thread is still busy with the third fault, so only
    // two are certain here.
    EXPECT_GE(told, 2);
}

TEST_F(thrown_work, of_several_threads_comes_out_where_it_was_asked_for)
{
    for (const size_t count : {2u, 1000u})
        EXPECT_THROW(at_once(count, [](size_t) { throws(); }), std::runtime_error);
    EXPECT_EQ(told, 0);
}
