#include "foundation/clv_sym_file.h"

#include <gtest/gtest.h>

TEST(clv_sym_file, names_ignore_case_and_entries_keep_their_type)
{
    clv_sym_file table;
    EXPECT_EQ(clv_sym_file_update(table, SYM_PATH, "Home", "/a"), 0);
    EXPECT_EQ(clv_sym_file_update(table, SYM_STRING, "HOME", "/b"), 4);
    EXPECT_EQ(clv_sym_file_insert(table, SYM_PATH, "home", "/b"), 1);
    EXPECT_EQ(clv_sym_file_volatile_insert(table, SYM_PATH, "home", "/b"), 1);
    EXPECT_EQ(clv_sym_file_select(table, "hOME")->value, "/a");
    EXPECT_EQ(clv_sym_file_select(table, "Hom"), nullptr);

    clv_sym_file overlay;
    clv_sym_file_volatile_insert(overlay, SYM_PATH, "home", "/c");
    clv_sym_file_volatile_insert(overlay, SYM_INT, "Count", "5");
    clv_sym_file merged = clv_sym_file_merge_dup(table, &overlay);
    EXPECT_EQ(clv_sym_file_select(merged, "Home")->value, "/c");
    EXPECT_TRUE(clv_sym_file_select(merged, "Count")->persistent);
    EXPECT_EQ(clv_sym_file_select(table, "Home")->value, "/a");
}
