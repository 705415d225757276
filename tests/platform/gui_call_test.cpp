/*
 * Hands work from other threads to the thread that called gui_call_begin, which runs it while
 * serving the GLib main context. The caller waits until the work is done, gets its exception, or
 * gets false when a stop or gui_call_end comes first. The tests play the GUI thread themselves and
 * serve the context by hand, so they decide when queued work can run.
 */
#include "platform/gui_call.h"

#include <glib.h>
#include <gtest/gtest.h>
#include <stdexcept>
#include <thread>

namespace
{

// Serves the main context until `done`, as a GUI program does.
void serve(const std::atomic<bool> &done)
{
    // Does not block, so done is looked at again even when no event comes.
    while (!done)
        g_main_context_iteration(nullptr, FALSE);
}

} // namespace

TEST(gui_call, runs_on_the_gui_thread_and_waits)
{
    gui_call_begin();
    auto gui = std::this_thread::get_id();
    std::atomic<bool> done{false};
    std::thread worker([&] {
        std::thread::id ran_on;
        EXPECT_TRUE(gui_call([&] { ran_on = std::this_thread::get_id(); }));
        EXPECT_EQ(ran_on, gui);
        EXPECT_THROW(gui_call([] { throw std::runtime_error("from the GUI thread"); }), std::runtime_error);
        done = true;
    });
    serve(done);
    worker.join();
    bool ran = false;
    // Nobody serves the context now, so a call from the GUI thread itself has to run directly.
    EXPECT_TRUE(gui_call([&] { ran = true; }));
    EXPECT_TRUE(ran);
}

TEST(gui_call, a_program_without_a_gui_runs_it_at_once)
{
    bool ran = false;
    std::thread([&] { EXPECT_TRUE(gui_call([&] { ran = true; })); }).join();
    EXPECT_TRUE(ran);
}

TEST(gui_call, a_stop_or_the_end_of_the_program_frees_the_caller)
{
    gui_call_begin();
    std::stop_source source;
    bool ran = false;
    std::thread stopped([&] { EXPECT_FALSE(gui_call([&] { ran = true; }, source.get_token())); });
    std::thread ended([&] { EXPECT_FALSE(gui_call([&] { ran = true; })); });
    // The context is not served until both threads have returned, so only the stop and the end can
    // free them.
    source.request_stop();
    stopped.join();
    gui_call_end();
    ended.join();
    while (g_main_context_iteration(nullptr, FALSE)) {
    }
    EXPECT_FALSE(ran);
}

TEST(gui_call, nothing_runs_after_the_end_of_the_program)
{
    gui_call_begin();
    bool ran = false;
    std::thread waiting([&] { EXPECT_FALSE(gui_call([&] { ran = true; })); });
    // Makes sure that the call is queued before the end, so that the loop below meets it and must
    // not run it.
    while (!g_main_context_pending(nullptr))
        std::this_thread::yield();
    gui_call_end();
    while (g_main_context_iteration(nullptr, FALSE)) { // as a last question would
    }
    waiting.join();
    EXPECT_FALSE(ran);
}

// A window that ends waits for its threads. What others want then, such as the next step of a hotkey program
// with a window of its own, would run in the middle of that.
TEST(gui_call, a_gui_thread_that_waits_for_a_worker_serves_its_calls_and_no_others)
{
    gui_call_begin();
    bool clicked = false;
    // Shows whether ordinary events are served: not while the window waits, but afterwards.
    g_idle_add(
        [](gpointer data) -> gboolean {
            *static_cast<bool *>(data) = true;
            return G_SOURCE_REMOVE;
        },
        &clicked);
    int served = 0;
    std::atomic<bool> is_over = false;
    const int window = 0;
    // Has no gui_caller, so its call has to wait until the window is over.
    std::thread stranger([&] { gui_call([&] { EXPECT_TRUE(is_over); }); });
    std::thread worker([&] {
        // Both hold at once: the calls are served for the window although the inner one names
        // something else.
        const gui_caller its(&window), in_a_function_of(&served);
        for (int count = 0; count < 100; ++count)
            EXPECT_TRUE(gui_call([&] { ++served; }));
    });
    gui_call_while(&window, [&] { worker.join(); });
    is_over = true;
    EXPECT_EQ(served, 100);
    EXPECT_FALSE(clicked);
    std::atomic<bool> may_end = false;
    std::jthread waiting([&] {
        stranger.join();
        may_end = true;
    });
    serve(may_end);
    while (g_main_context_iteration(nullptr, FALSE)) {
    }
    EXPECT_EQ(served, 100); // what GLib has of them is over
    EXPECT_TRUE(clicked);
}

TEST(gui_call, what_a_question_holds_on_to_is_let_go_on_the_gui_thread)
{
    const auto gui = std::this_thread::get_id();
    // Which thread lets go last depends on timing, hence the many rounds.
    for (int i = 0; i < 200; ++i) {
        gui_call_begin();
        std::thread::id let_go;
        std::shared_ptr<void> widget(nullptr, [&](void *) { let_go = std::this_thread::get_id(); });
        // The question takes the only reference with it, and the deleter notes the thread on which
        // it ends.
        std::thread asking(
            [held = std::move(widget)]() mutable { EXPECT_FALSE(gui_ask([its = std::move(held)] {}, {})); });
        while (!g_main_context_pending(nullptr))
            std::this_thread::yield();
        gui_call_end();
        while (g_main_context_iteration(nullptr, FALSE)) {
        }
        asking.join();
        ASSERT_EQ(let_go, gui) << i;
    }
}

// A window that ends stops its worker, and waits for it: a question of that worker would open in its end.
TEST(gui_call, does_not_begin_once_its_stop_has_been_asked_for)
{
    gui_call_begin();
    for (int i = 0; i < 200; ++i) {
        std::atomic<bool> asks = false, has_begun = false;
        std::jthread worker([&](const std::stop_token &stop) {
            const gui_caller its(&worker);
            asks = true;
            gui_call([&] { has_begun = true; }, stop);
        });
        // The flag alone is not enough: the call has to be queued before the stop comes, and must
        // still not begin when gui_call_while serves this worker.
        while (!asks || !g_main_context_pending(nullptr))
            std::this_thread::yield();
        worker.request_stop();
        gui_call_while(&worker, [&] { worker.join(); });
        ASSERT_FALSE(has_begun) << i;
        // Whatever is left in the context would make the next round's wait end too early.
        while (g_main_context_iteration(nullptr, FALSE)) {
        }
    }
}
