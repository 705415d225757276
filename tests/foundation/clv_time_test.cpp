#include "foundation/clv_time.h"

#include <gtest/gtest.h>

TEST(clv_time, a_lap_begins_where_the_last_one_ended)
{
    clv_time watch;
    watch.start -= std::chrono::hours(2);
    watch.lap -= std::chrono::hours(1);
    EXPECT_NEAR(clv_time_get_runtime_lap_sec(watch), 3600, 60);
    EXPECT_NEAR(clv_time_get_runtime_lap_sec(watch), 0, 60);
    EXPECT_NEAR(clv_time_get_runtime_sec(watch), 7200, 60);
}
