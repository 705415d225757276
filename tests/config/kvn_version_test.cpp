#include "config/kvn_version.h"

#include <gtest/gtest.h>

TEST(kvn_version, stands_in_one_number)
{
    constexpr struct {
        int id;
        const char *text;
    } CASES[] = {{602043, "6.02.43"}, {1002143, "10.02.143"}, {600100, "6.00.100"}, {612005, "6.12.05"}};
    for (const auto &each : CASES) {
        kvn_version version = kvn_split_version(each.id);
        EXPECT_EQ(version.major + "." + version.minor + "." + version.patch, each.text);
    }
}
