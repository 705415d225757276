/*
 * Checks that a folder on a server that is off costs one wait, and that a stop cuts a wait short.
 */
#include "platform/disk_answers.h"

#include <atomic>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <string_view>
#include <sys/stat.h>
#include <thread>

using namespace std::chrono_literals;

static std::atomic<bool> is_off = false; // the server with the folder "/off"

// Takes the place of the C library's stat in this program. The real work goes through fstatat, as
// calling stat here would recurse.
extern "C" int stat(const char *path, struct stat *status) noexcept
{
    while (is_off && std::string_view(path).starts_with("/off/"))
        std::this_thread::sleep_for(1ms);
    return fstatat(AT_FDCWD, path, status, 0);
}

TEST(disk_answers, nobody_waits_twice_for_a_server_that_is_off)
{
    is_off = true;
    EXPECT_FALSE(disk_answers("/off/scans", 50ms));
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_FALSE(disk_answers("/off/scans/deeds", 50ms));
    // Less than the 50ms allowed, so the earlier result has to serve for the folder below it.
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 40ms);
    EXPECT_TRUE(disk_answers("/offices", 60s) && disk_answers("/", 60s));
    std::stop_source stop;
    const std::jthread user([&stop] { stop.request_stop(); });
    EXPECT_FALSE(disk_answers("/off/scans", 60s, stop.get_token()));
    is_off = false;
    EXPECT_TRUE(disk_answers("/off/scans", 60s));
}
