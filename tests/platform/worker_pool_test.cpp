/*
 * Checks that a pool of eight runs eight pieces at the same time, and that ending it waits for
 * those that have begun and drops the others.
 */
#include "platform/worker_pool.h"

#include <gtest/gtest.h>

#include <atomic>
#include <latch>
#include <optional>

TEST(worker_pool, runs_as_many_pieces_at_once_as_it_may)
{
    std::atomic<int> begun = 0;
    std::latch together(8), first(20);
    std::optional<worker_pool> pool(std::in_place, 8);
    for (int i = 0; i < 20; ++i)
        pool->run([&, i] {
            ++begun;
            if (i < 8)
                together.arrive_and_wait(); // for ever, if they came one after the other
            first.count_down();
        });
    first.wait();

    std::latch busy(8);
    std::atomic<bool> ends = false;
    for (int i = 0; i < 20; ++i)
        pool->run([&] {
            // 20 pieces are over, so 28 is the eighth of this batch. The check keeps the latch
            // from going below zero if more should begin.
            if (++begun <= 28)
                busy.count_down();
            ends.wait(false);
        });
    busy.wait();
    // Has to be another thread, as reset below waits for pieces that wait for this.
    const std::jthread release([&ends] {
        std::this_thread::sleep_for(std::chrono::milliseconds(200)); // the pool is ending by then
        ends = true;
        ends.notify_all();
    });
    pool.reset();
    EXPECT_EQ(begun, 28) << "no more than eight at once, and none begins when it ends";
}
