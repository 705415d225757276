/*
 * Converts both ways between bytes and base64 text, with the same pairs checked in each direction.
 */
#include "str_base64.h"

#include <gtest/gtest.h>

TEST(str_base64, writes_and_reads)
{
    // One, two and three bytes cover both paddings and none; the last pair uses "/", the digit 63.
    constexpr std::pair<const char *, const char *> CASES[] = {
        {"", ""}, {"a", "YQ=="}, {"ab", "YWI="}, {"abc", "YWJj"}, {"\xff\xfe\xfd!", "//79IQ=="},
    };
    for (auto [bytes, text] : CASES) {
        EXPECT_EQ(str_base8_to_base64(bytes), text);
        EXPECT_EQ(str_base64_to_base8(text), bytes);
    }
    EXPECT_EQ(str_base64_to_base8(" YW\r\nJj\t"), "abc");
    // A character outside the alphabet voids the whole result.
    EXPECT_EQ(str_base64_to_base8("YW-j"), std::nullopt);
}
