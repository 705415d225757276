/*
 * Checks that a message returns 0 while no callback is set, and otherwise the callback's own
 * result.
 */
#include "foundation/clv_info.h"

#include <gtest/gtest.h>

TEST(clv_info, a_message_reaches_who_shows_it)
{
    EXPECT_EQ(clv_info_msg(CLV_INFO_ERROR, "early"), 0);
    std::string shown;
    clv_info_set_internal_msg_cb([&](int kind, const char *text) {
        shown = text;
        return kind;
    });
    EXPECT_EQ(clv_info_msg(CLV_INFO_ERROR, "disk full"), CLV_INFO_ERROR);
    EXPECT_EQ(shown, "disk full");
    // The callback refers to the local string, so it must go before that does.
    clv_info_set_internal_msg_cb(nullptr);
}
