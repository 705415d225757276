#include "scanner/clv_events.h"

#include "commands/activity.h"
#include "parameters/drx_par_req.h"
#include "platform/stop.h"
#include "scanner/drx_image.h"
#include "scanner_sim.h"

#include <algorithm>
#include <condition_variable>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace
{
constexpr auto PATIENCE = 60s;

// Counts what happens on the listener's thread.
class counter
{
public:
    void count()
    {
        std::lock_guard lock(mutex_);
        ++count_;
        changed_.notify_all();
    }
    bool reaches(int wanted)
    {
        std::unique_lock lock(mutex_);
        return changed_.wait_for(lock, PATIENCE, [&] { return count_ >= wanted; });
    }

private:
    std::mutex mutex_;
    std::condition_variable changed_;
    int count_ = 0;
};

long count_of(const scanner_sim &sim, const std::string &command)
{
    auto requests = sim.requests();
    return std::ranges::count_if(requests,
                                 [&](const std::string &line) { return line.find(command) != line.npos; });
}

bool soon(const std::function<bool()> &condition)
{
    for (auto end = std::chrono::steady_clock::now() + PATIENCE; std::chrono::steady_clock::now() < end;) {
        if (condition())
            return true;
        std::this_thread::sleep_for(5ms);
    }
    return false;
}
} // namespace

TEST(clv_events, leave_the_scanner_to_the_scan_that_somebody_starts_at_it)
{
    scanner_sim sim;
    counter scans;
    long closed = 0;
    running program;
    clv_events events;
    clv_events_set_callback(events, [&](const std::stop_token &) {
        closed = count_of(sim, "drxclose");
        program = running(ACTIVE_HOTKEY);
        scans.count();
    });
    clv_events_start(events, sim.address().c_str(), nullptr);
    ASSERT_TRUE(soon([&] { return count_of(sim, "events") > 0; }));
    sim.press("start");
    ASSERT_TRUE(scans.reaches(1));
    EXPECT_EQ(closed, 1);

    // While the hotkey program runs, the listener keeps away; then it listens again.
    std::this_thread::sleep_for(1200ms);
    EXPECT_EQ(count_of(sim, "drxopen"), 1);
    program = {};
    ASSERT_TRUE(soon([&] { return count_of(sim, "drxopen") == 2; }));
    sim.press("start");
    EXPECT_TRUE(scans.reaches(2));
}

TEST(clv_events, find_a_scanner_that_is_switched_on_later_and_move_to_another)
{
    scanner_sim first, second;
    counter scans;
    clv_events events;
    clv_events_set_callback(events, [&](const std::stop_token &) { scans.count(); });
    first.press("fault:busy+fault_count:2");
    clv_events_start(events, first.address().c_str(), nullptr);
    ASSERT_TRUE(soon([&] { return count_of(first, "events") > 0; }));

    clv_events_start(events, second.address().c_str(), nullptr);
    ASSERT_TRUE(soon([&] { return count_of(second, "events") > 0; }));
    EXPECT_TRUE(soon([&] { return count_of(first, "drxclose") == 1; }));
    second.press("start");
    EXPECT_TRUE(scans.reaches(1));
}

TEST(clv_events, stop_at_once_whatever_they_wait_for)
{
    scanner_sim sim;
    counter scans;
    auto run = [&](const std::function<bool()> &waits) {
        clv_events events;
        clv_events_set_callback(events, [&](const std::stop_token &stop) {
            scans.count();
            stop_wait(stop, 5min);
        });
        clv_events_start(events, sim.address().c_str(), nullptr);
        EXPECT_TRUE(waits());
    };
    auto begin = std::chrono::steady_clock::now();
    run([&] { // for a callback
        sim.press("start");
        return scans.reaches(1);
    });
    sim.press("fault:silent+fault_at:events");
    const long heard = count_of(sim, "events");
    run([&] { return soon([&] { return count_of(sim, "events") > heard; }); });
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 2min);
    EXPECT_EQ(count_of(sim, "drxopen"), 2);
    EXPECT_TRUE(soon([&] { return count_of(sim, "drxclose") == 2; }));
}

// On a scanner that has one session for all: whether or not a window stops the listener before a scan, and
// under whatever name either of them knows the scanner.
TEST(clv_events, give_way_to_every_scan_of_this_program)
{
    constexpr int SCANS = 6;
    scanner_sim sim({"-sessions", "strict", "-answer_time", "50"});
    temp_folder folder;
    clv_events events;
    int pages = 0;
    for (int scan = 0; scan < SCANS; ++scan) {
        SCOPED_TRACE(scan);
        const long heard = count_of(sim, "events");
        if (scan % 2 == 0)
            clv_events_start(events, sim.address().c_str(), nullptr);
        ASSERT_TRUE(soon([&] { return count_of(sim, "events") > heard; }));
        if (scan % 2 == 1)
            clv_events_stop(events);
        drx_req req;
        drx_set_host(req,
                     ((scan % 3 == 0 ? "localhost:" : "127.0.0.1:") + std::to_string(sim.port())).c_str());
        EXPECT_EQ(drx_open(req), DRX_OK);
        EXPECT_EQ(drx_par_set(req, "dpi:75+colormode:lineart"), DRX_OK);
        EXPECT_EQ(drx_scan(req), DRX_OK);
        pages += drx_image_to_file(req, (folder / std::to_string(scan)).c_str()) == DRX_OK;
        EXPECT_EQ(drx_close(req), DRX_OK);
    }
    EXPECT_EQ(pages, SCANS);
}
