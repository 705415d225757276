/*
 * Results are key=value pairs joined by &: names match in either case, the first of two equal
 * names wins, and quotes protect an & inside a value.
 */
#include "dialog/embedded_dialog.h"

#include <gtest/gtest.h>

TEST(embedded_dialog, reads_results)
{
    constexpr char result[] = "a=1&B=2&text=\"x&y\"&b=3";
    EXPECT_EQ(DialogRetGetStr(result, "b"), "2");
    EXPECT_EQ(DialogRetGetStr(result, "text"), "x&y");
    EXPECT_EQ(DialogRetGetStr(result, "c"), std::nullopt);
    EXPECT_EQ(DialogRetGetInt(result, "A"), 1);
    EXPECT_EQ(DialogRetGetInt(result, "c"), 0);
    EXPECT_EQ(DialogRetGetInt(nullptr, "a"), 0) << "cancelled";
}
