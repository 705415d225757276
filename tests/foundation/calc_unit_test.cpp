/*
 * Runs a table of conversions between units and compares the results exactly.
 */
#include "foundation/calc_unit.h"

#include <gtest/gtest.h>

TEST(calc_unit, converts_between_all_units)
{
    // A resolution of 0 counts as 300, so 2 inches give 600 pixels. An unknown unit such as 9 is
    // read as pixels when converting from it, 500 / 200 = 2.5, and leaves the value as it is when
    // converting to it.
    const struct {
        int from, to, dpi;
        double value, result;
    } cases[] = {
        {UNIT_INCH, UNIT_PIXEL, 0, 2, 600},     {UNIT_MM, UNIT_CM, 300, 25.4, 2.54},
        {UNIT_PIXEL, UNIT_PIXEL, 300, 7, 7},    {UNIT_MIL, 9, 300, 5, 5},
        {9, UNIT_INCH, 200, 500, 2.5},          {UNIT_PIXEL, UNIT_MM, 300, 600, 50.8},
        {UNIT_PIXEL, UNIT_MIL, 300, 300, 1000}, {UNIT_CM, UNIT_MIL, 300, 2.54, 1000},
        {UNIT_MM, UNIT_PIXEL, 300, 50.8, 600},  {UNIT_CM, UNIT_PIXEL, 600, 2.54, 600},
        {UNIT_MIL, UNIT_PIXEL, 300, 2300, 690}, // 2.3 * 300 would be cut to 689
    };
    for (const auto &[from, to, dpi, value, result] : cases)
        EXPECT_EQ(calc_unit_to_unit(from, to, dpi, value), result) << from << " to " << to;
}
