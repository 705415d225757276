#include "commands/errand.h"

#include "commands/user_talk.h"
#include "platform/gui_call.h"
#include "platform/worker.h"

#include <glib.h>
#include <gmock/gmock.h>

using testing::ElementsAre;

// A command of another program asks a scanner on a thread, and what that has to say comes back from there.
TEST(errand, goes_along_from_thread_to_thread)
{
    gui_call_begin();
    user_talk_set({.message = [](const char *text) { ADD_FAILURE() << "nobody reads " << text; }, .ask = {}});
    bool is_over = false;
    worker background;
    {
        const errand_turn turn(std::make_shared<errand>(errand{.is_unattended = true}));
        const user_messages_kept told;
        user_message("at once");
        background.run(
            [](const std::stop_token &) {
                EXPECT_TRUE(is_unattended());
                gui_call([] { user_message("from a thread"); });
            },
            [&is_over] {
                user_message("behind it");
                is_over = true;
            });
        background.wait();
        EXPECT_THAT(told.texts, ElementsAre("at once", "from a thread"));
    }
    EXPECT_FALSE(is_unattended());
    while (!is_over)
        g_main_context_iteration(nullptr, TRUE);
}

// Whoever clicks into a window that a command has opened is there.
TEST(errand, does_not_reach_into_a_main_loop_below)
{
    gui_call_begin();
    const errand_turn turn(errand_of_program());
    EXPECT_TRUE(program_now());
    bool is_clicked = false;
    g_timeout_add(
        1,
        [](gpointer clicked) -> gboolean {
            EXPECT_FALSE(program_now());
            EXPECT_TRUE(program_waits());
            return *static_cast<bool *>(clicked) = true, G_SOURCE_REMOVE;
        },
        &is_clicked);
    while (!is_clicked)
        g_main_context_iteration(nullptr, TRUE);
}
