/*
 * Checks the format signs of sprintf_date against fixed moments of local time.
 */
#include "foundation/sprintf_date.h"

#include <ctime>
#include <gtest/gtest.h>

// Takes year and month as people write them, while tm counts from 1900 and from 0.
static int64_t local_time(int year, int month, int day, int hour, int minute, int second)
{
    tm time = {};
    time.tm_year = year - 1900;
    time.tm_mon = month - 1;
    time.tm_mday = day;
    time.tm_hour = hour;
    time.tm_min = minute;
    time.tm_sec = second;
    // Leaves it to mktime to find out whether summer time applies.
    time.tm_isdst = -1;
    return mktime(&time);
}

TEST(sprintf_date, formats_local_time_in_english)
{
    // Stays set for later tests in the same process.
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    tzset();
    const int64_t tuesday = local_time(2024, 3, 5, 7, 8, 9), sunday = local_time(2024, 10, 6, 0, 30, 5);
    EXPECT_EQ(sprintf_date("%Y-%m-%d %H:%M:%S", tuesday), "2024-03-05 07:08:09");
    EXPECT_EQ(sprintf_date("%A %d %B %Y", tuesday), "Tuesday 05 March 2024");
    EXPECT_EQ(sprintf_date("%B %u %s %I", sunday), "Oktober 7 5 00");
    EXPECT_EQ(sprintf_date("%I", local_time(2024, 1, 1, 13, 0, 0)), "01");
    // Unknown signs and a lone percent at the end vanish.
    EXPECT_EQ(sprintf_date("a%%b%xc%", tuesday), "abc");
}
