/*
 * Checks that a stop reaches those who hold a stop source at that moment and not those who ask
 * later, also when sources are shared or the program is ending.
 */
#include "foundation/app_stop.h"

#include "foundation/app_signal.h"
#include "platform/stop.h"

#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>
#include <vector>

using namespace std::chrono_literals;

TEST(app_stop, wakes_every_holder_and_no_later_one)
{
    auto first = app_stop_new();
    // The slot is taken in the capture, before the thread starts; taken inside, it could come
    // after the stop and wait for 60 seconds.
    std::jthread waiting([slot = app_stop_new()] { EXPECT_TRUE(stop_wait(slot->get_token(), 60s)); });
    app_stop_set();
    EXPECT_TRUE(first->stop_requested());
    EXPECT_FALSE(app_stop_new()->stop_requested());
}

TEST(app_stop, a_shared_slot_is_free_when_its_last_holder_lets_go)
{
    std::vector<std::shared_ptr<std::stop_source>> slots;
    for (int i = 0; i < 128; ++i)
        slots.push_back(app_stop_new());
    auto sharer = app_stop_new();
    EXPECT_EQ(sharer, slots[0]);
    // The first slot still has a holder in sharer, so the next caller shares it again.
    slots[0].reset();
    EXPECT_EQ(app_stop_new(), sharer);
    app_stop_set();
    EXPECT_TRUE(sharer->stop_requested());
    sharer.reset();
    EXPECT_FALSE(app_stop_new()->stop_requested());
}

static bool stops_at_the_very_end = false;
[[gnu::destructor]] static void stop_at_the_very_end()
{
    if (stops_at_the_very_end)
        app_stop_set();
}

TEST(app_stop, a_signal_may_come_when_the_program_has_all_but_ended)
{
    const auto end = [] {
        alarm(20); // what is gone can also be waited for without end
        app_stop_on_signal();
        // Set in the child process of EXPECT_EXIT, so the destructor does nothing in the test
        // program itself.
        stops_at_the_very_end = true;
        exit(0);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}
