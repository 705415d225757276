/*
 * Checks that a worker does its pieces one after the other on a thread of its own and shows their
 * results on the GUI thread. The test thread plays the GUI thread: after gui_call_begin it has to
 * serve the GLib main context, or no result would ever be shown.
 */
#include "platform/worker.h"

#include "platform/gui_call.h"

#include <glib.h>
#include <gtest/gtest.h>

#include <atomic>
#include <latch>
#include <string>

namespace
{

// Serves the main context as a GUI program does, until `done`.
template <class Done>
void serve_until(Done done)
{
    while (!done())
        g_main_context_iteration(nullptr, FALSE);
}

void serve_all()
{
    // Ends once an iteration finds nothing more to do.
    while (g_main_context_iteration(nullptr, FALSE))
        ;
}

} // namespace

TEST(worker, shows_on_the_gui_thread_what_each_piece_brings_in_order)
{
    gui_call_begin();
    const std::thread::id gui = std::this_thread::get_id();
    worker background;
    std::string shown;
    for (const char *text : {"a", "b", "c"})
        background.run(
            [text, gui, &shown](const std::stop_token &stop) {
                EXPECT_NE(std::this_thread::get_id(), gui);
                // Queued before the piece has its result, so each dot must come before its letter.
                worker_show(stop, [&shown] { shown += "."; });
                return std::string(text);
            },
            [&, gui](const std::string &text_) {
                EXPECT_EQ(std::this_thread::get_id(), gui);
                shown += text_;
            });
    bool over = false;
    // As the order is kept, this last piece is shown only after all the others, which makes it the
    // sign to stop serving.
    background.run([](const std::stop_token &) {}, [&] { over = true; });
    serve_until([&] { return over; });
    EXPECT_EQ(shown, ".a.b.c");
}

TEST(worker, nothing_is_shown_of_what_was_given_up)
{
    gui_call_begin();
    worker background;
    std::latch begun(1);
    std::atomic<int> pieces = 0;
    bool shown = false, next = false;
    const auto until_stopped = [&](const std::stop_token &stop) {
        begun.count_down();
        while (!stop.stop_requested())
            std::this_thread::yield();
        return ++pieces;
    };
    background.run(until_stopped, [&](int) { shown = true; });
    background.run(until_stopped, [&](int) { shown = true; }); // still waits when the stop comes
    // The stop must meet the first piece while it runs; otherwise both could be dropped unbegun
    // and pieces would be 0.
    begun.wait();
    background.stop();
    // A stop holds only for the work given before it: this piece must see a token that has not
    // been stopped.
    background.run([](const std::stop_token &stop) { return stop.stop_requested(); },
                   [&](bool stopped) { next = !stopped; });
    serve_until([&] { return next; });
    EXPECT_FALSE(shown);
    EXPECT_EQ(pieces, 1);
}

TEST(worker, a_window_can_end_while_the_work_asks_for_the_gui_thread)
{
    gui_call_begin();
    bool shown = false;
    std::atomic<int> asked = 0;
    const auto held = std::make_shared<int>(); // as a widget: to be let go on this thread
    {
        worker background;
        background.run(
            [&](const std::stop_token &stop) {
                // Goes on until gui_call answers false. When the block ends, this thread waits for
                // the worker while the worker asks for this thread, so the stop has to end that
                // wait.
                while (gui_call([&] { ++asked; }, stop))
                    ;
            },
            [&shown, held] { shown = true; });
        serve_until([&] { return asked > 3; });
    }
    serve_all();
    EXPECT_FALSE(shown);
    // The callback held a copy. A count of 1 says that it has been let go although it was never
    // called.
    EXPECT_EQ(held.use_count(), 1);
}
