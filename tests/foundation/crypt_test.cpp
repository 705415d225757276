#include "foundation/az_001.h"
#include "foundation/kvn_crypt.h"

#include <gtest/gtest.h>

TEST(az_001, gives_back_every_value)
{
    std::string bytes;
    for (int c = 1; c < 256; ++c)
        bytes += static_cast<char>(c);
    for (const std::string &value : {std::string(), std::string("x"), std::string("secret"), bytes}) {
        std::string text = az_001_encrypt("key", value);
        EXPECT_EQ(text.size(), 2 * value.size());
        EXPECT_EQ(text.find_first_of("\"\\\n"), std::string::npos);
        EXPECT_EQ(az_001_decrypt("key", text), value);
    }
}

TEST(az_001, reads_what_older_settings_files_hold)
{
    // 'a' + 'k' = 0xcc, ^ 'k' = 0xa7; 'b' + 'e' = 0xc7, ^ 'e' = 0xa2; the last byte comes first
    EXPECT_EQ(az_001_encrypt("ke", "ab"), "D2D7");
    EXPECT_EQ(az_001_decrypt("ke", "D2D7"), "ab");
    EXPECT_EQ(az_001_decrypt("ke", "xD2D7"), "ab"); // not ours, and harmless
}

// The hashes are those that every Unix since the Seventh Edition gives.
TEST(kvn_crypt, is_the_traditional_password_hash)
{
    EXPECT_EQ(kvn_crypt("U*U*U*U*", "CC"), "CCNf8Sbh3HDfQ");
    EXPECT_EQ(kvn_crypt("*U*U*U*U", "XX"), "XXxzOu6maQKqQ");
    EXPECT_EQ(kvn_crypt("", "SD"), "SDbsugeBiC58A");
    EXPECT_EQ(kvn_crypt("rasmuslerdorf", "rl"), "rl.3StKT.4T8M");
    EXPECT_EQ(kvn_crypt("rasmusle", "rl.3StKT.4T8M"), "rl.3StKT.4T8M");
}

TEST(kvn_crypt, any_salt_gives_a_hash_that_can_be_checked)
{
    for (const char *salt : {"x", "", "$1", "_a", "\xc3\xa4"}) {
        std::string hash = kvn_crypt("password", salt);
        EXPECT_EQ(hash.size(), 13u) << salt;
        EXPECT_EQ(kvn_crypt("password", hash), hash) << salt;
        EXPECT_NE(kvn_crypt("other", hash), hash) << salt;
    }
    EXPECT_EQ(kvn_crypt("password", "x").substr(0, 2), "xx");
    // '$' - '.' and 'q' stand for the same six bits in the first crypt(3).
    EXPECT_EQ(kvn_crypt("password", "$1").substr(2), kvn_crypt("password", "q1").substr(2));
}
