/*
 * Checks lookups in constant tables in both directions: names must match in full and in case, and
 * otherwise the given default comes back.
 */
#include "foundation/name_table.h"

#include <gtest/gtest.h>

constexpr name_id SIDES[] = {{"front", 1}, {"back", 2}, {"rear", 2}, {"both", 4}};

TEST(name_table, finds_names_and_numbers_exactly)
{
    EXPECT_EQ(trans_str_id(SIDES, "rear", -1), 2);
    for (const char *unknown : {"Rear", "rea", "", (const char *)nullptr})
        EXPECT_EQ(trans_str_id(SIDES, unknown, -1), -1);
    // Both back and rear have the number 2; the first wins.
    EXPECT_STREQ(trans_id_str(SIDES, 2, "none"), "back");
    EXPECT_STREQ(trans_id_str(SIDES, 3, "none"), "none");
    constexpr name_text TEXTS[] = {{"a", "first"}, {"a", "second"}};
    EXPECT_STREQ(trans_str_str(TEXTS, "a", "none"), "first");
    EXPECT_STREQ(trans_str_str(TEXTS, "A", "none"), "none");
}
