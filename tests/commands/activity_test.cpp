/*
 * Checks the record of what the program is busy with. A running object enters its kind, optionally
 * under a name, and takes it out again when it is destroyed; activities() gives the kinds as bits.
 * The record is shared by the whole process, so the exact values expected here need every earlier
 * work to have ended.
 */
#include "commands/activity.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

TEST(activity, of_two_works_of_a_kind_both_have_to_end)
{
    running first(ACTIVE_PAGES, "letters");
    {
        const running second(ACTIVE_PAGES, "deeds"), page(ACTIVE_FINISHING, "deeds");
        EXPECT_EQ(activities(), ACTIVE_PAGES | ACTIVE_FINISHING);
        EXPECT_EQ(activities("letters"), ACTIVE_PAGES);
    }
    EXPECT_EQ(activities("deeds"), 0u);
    EXPECT_EQ(activities(), ACTIVE_PAGES);
    // The move hands the entry over, so emptying first afterwards must not end it.
    const running moved = std::move(first);
    first = {};
    EXPECT_EQ(activities("letters"), ACTIVE_PAGES) << "it goes with the work";
}

TEST(activity, tells_when_a_kind_begins_and_ends)
{
    std::string seen;
    activity_listen([&seen] { seen += std::to_string(activities()) + ' '; });
    {
        running work(ACTIVE_SCAN);
        const running same(ACTIVE_SCAN), script(ACTIVE_LUA);
        work = running(ACTIVE_SCAN, "next"); // without a gap
    }
    // Scan gives 1 and the script makes it 17. The script was declared last and goes first, back
    // to 1, and the last scan leaves 0. The second scan and the replaced one add nothing, as their
    // kind was already active.
    EXPECT_EQ(seen, "1 17 1 0 ");
}

// Several scripts scan in turn, and each asks a moment later what has become of its own.
TEST(activity, knows_of_each_scan_whether_it_failed)
{
    const auto scan = [](const char *trouble) {
        const running work(ACTIVE_SCAN);
        if (trouble) {
            activity_scan_trouble(trouble);
            activity_scan_failed();
        }
        // The number is taken while the work still runs, so it belongs to this scan.
        return activity_scans();
    };
    const unsigned first = scan(nullptr), second = scan("Paper jam"), third = scan(nullptr);
    activity_scan_failed(); // of one that could not begin
    EXPECT_EQ(activity_scan_failure(first), std::nullopt);
    EXPECT_EQ(activity_scan_failure(second), "Paper jam");
    // The failure reported after the third scan had ended must not be charged to it.
    EXPECT_EQ(activity_scan_failure(third), std::nullopt);
}

TEST(activity, wakes_who_waits_for_its_end)
{
    std::atomic<bool> may_end = false;
    // The thread owns the work, so the activity ends when the thread's function is done and
    // destroyed.
    std::jthread ends([&may_end, work = running(ACTIVE_SCAN)] {
        may_end.wait(false);
        std::this_thread::sleep_for(std::chrono::milliseconds(50)); // somebody waits by then
    });
    const auto is_over = [] { return activities() == 0; };
    // The thread still waits for may_end, so only the time limit can end this call.
    EXPECT_FALSE(activity_wait(is_over, {}, std::chrono::milliseconds(1)));
    may_end = true;
    may_end.notify_one();
    EXPECT_TRUE(activity_wait(is_over, {}));
}

TEST(activity, knows_what_was_stopped)
{
    running scan(ACTIVE_SCAN, "letters");
    const running other(ACTIVE_PAGES);
    scan.ends_soon();
    // The pages go on, so only the scan is reported as ending.
    EXPECT_EQ(activities_ending(), ACTIVE_SCAN);
    const running next(ACTIVE_SCAN, "deeds");
    EXPECT_EQ(activities_ending(), 0u) << "one of two goes on";
}

TEST(activity, says_what_stands_in_the_way)
{
    // beside holds the kinds that are allowed to run at the same time; an empty answer means that
    // nothing stands in the way.
    constexpr struct {
        activity_kind kind;
        unsigned beside;
        const char *why;
    } CASES[] = {
        {ACTIVE_HOTKEY, 0, "Hotkey script active"},  {ACTIVE_HOTKEY, ACTIVE_HOTKEY, ""},
        {ACTIVE_SCAN, ACTIVE_HOTKEY, "Scan active"}, {ACTIVE_QUICK_SCAN, ACTIVE_SCAN, "Scan active"},
        {ACTIVE_LUA, 0, "Lua script active"},        {ACTIVE_PAGES, ACTIVE_LUA, "Image manager busy"},
        {ACTIVE_LOADING, 0, "Image manager busy"},   {ACTIVE_FINISHING, 0, ""},
    };
    for (const auto &[kind, beside, why] : CASES) {
        // It ends with each turn of the loop, so every case meets only its own kind.
        const running work(kind);
        EXPECT_EQ(activity_refusal(beside), why);
    }
}
