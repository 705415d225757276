#include "foundation/float2int.h"

#include <gtest/gtest.h>
#include <limits>

TEST(float2int, cuts_the_fraction_off_and_tells_an_overflow)
{
    constexpr float INFINITE = std::numeric_limits<float>::infinity();
    const struct {
        float value;
        int result, error;
    } cases[] = {
        {0.99f, 0, 0},
        {-1.5f, -1, 0},
        {2147483520.0f, 2147483520, 0}, // the largest below the limit
        {2147483648.0f, INT_MAX, ERANGE},
        {-2147483648.0f, INT_MIN, ERANGE},
        {-INFINITE, INT_MIN, ERANGE},
        {std::numeric_limits<float>::quiet_NaN(), INT_MAX, ERANGE},
    };
    for (const auto &[value, result, error] : cases) {
        EXPECT_EQ(float2int(value), result);
        EXPECT_EQ(errno, error) << value;
    }
}
