/*
 * Checks formatting, number reading and small text helpers. Malformed and null input is part of
 * the tables, and one test runs under a Turkish locale.
 */
#include "foundation/clv_str.h"

#include "user_locale.h"

#include <gtest/gtest.h>

TEST(clv_str, formats_short_and_long_texts)
{
    EXPECT_EQ(clv_strdup_printf("%s-%d", "a", 5), "a-5");
    // With the digit added the results have 512, 513 and 70001 characters, so a fixed buffer of
    // 512 bytes would be too small for each.
    for (size_t length : {511, 512, 70000})
        EXPECT_EQ(clv_strdup_printf("%s%d", std::string(length, 'x').c_str(), 7),
                  std::string(length, 'x') + "7");
}

TEST(clv_str, reads_numbers)
{
    // Reading stops at the first character that does not fit, so "1.2.3" gives 1.2 and "5e" gives
    // 5. Signs, leading blanks and words such as inf are not accepted and give 0.
    struct {
        const char *text;
        double value;
    } cases[] = {{"150", 150}, {"1.5e2", 150}, {"2.5E-1x", 0.25}, {"12abc", 12}, {".5", 0.5}, {"1.2.3", 1.2},
                 {"5e", 5},    {"-3", 0},      {" 3", 0},         {"inf", 0},    {"", 0},     {nullptr, 0}};
    for (auto &[text, value] : cases)
        EXPECT_DOUBLE_EQ(clv_atof(text), value) << (text ? text : "null");
}

TEST(clv_str, does_not_follow_the_users_locale)
{
    temp_folder folder;
    ASSERT_TRUE(use_locale(folder, "tr_TR"));
    EXPECT_EQ(clv_strdup_printf("%.1f", 1.5), "1,5"); // the locale is in force
    EXPECT_EQ(clv_atof("1.5"), 1.5);
    EXPECT_EQ(clv_ftoa(1.5, 2), "1.50");
    EXPECT_TRUE(clv_str_same("KvnProperties.FILE_ID", "kvnproperties.file_id"));
    EXPECT_FALSE(clv_str_same("file", "files"));
}

TEST(clv_str, takes_blanks_quotes_and_characters_apart)
{
    EXPECT_EQ(clv_str_trim(" \t a b\t "), "a b");
    EXPECT_EQ(clv_str_trim(" \t "), "");
    // Only the outer quotes go, and a single one is not taken off twice.
    EXPECT_EQ(clv_str_trim_hk("\"a\"b\""), "a\"b");
    EXPECT_EQ(clv_str_trim_hk("\""), "");
    EXPECT_EQ(clv_string_set_escape_char("a&&b&", '&'), "a&&&&b&&");
    std::string path = "a/b/c";
    // Returns how many characters were replaced.
    EXPECT_EQ(clv_str_replace_char(path, '/', '\\'), 2u);
    EXPECT_EQ(path, "a\\b\\c");
}

TEST(clv_str, reads_a_size)
{
    auto size = clv_str_get_width_height("640x480");
    ASSERT_TRUE(size);
    EXPECT_EQ(size->width, 640);
    EXPECT_EQ(size->height, 480);
    // Both numbers and a small x are required, and a number too large for an int is refused.
    for (const char *text : {"640X480", "640", "x480", "640x", "99999999999x5", "", (const char *)nullptr})
        EXPECT_FALSE(clv_str_get_width_height(text)) << (text ? text : "null");
}

TEST(clv_str, takes_only_a_whole_text_for_a_number)
{
    EXPECT_EQ(clv_str_get_int("-12"), -12);
    // Unlike clv_atof, which uses the valid beginning, this refuses a text with anything left
    // over.
    for (const char *text : {"", "-", "12a", "1893/12", " 12", "99999999999"})
        EXPECT_FALSE(clv_str_get_int(text)) << text;
}

TEST(clv_str, dumps_bytes)
{
    // Of the 17 characters only the first 16 are shown, with a dash after the eighth.
    EXPECT_EQ(hex_dump_byte_line("0123456789ABCDEFG"), "30 31 32 33 34 35 36 37 - 38 39 41 42 43 44 45 46");
}
