/*
 * Parses layout texts and compares the statements found, written out as one line each. The first
 * test covers texts that are accepted, including words that are skipped; the second covers missing
 * arguments, which cost a message and that statement but not the ones after it.
 */
#include "settings/parbox_layout.h"

#include <gtest/gtest.h>

namespace
{

// Writes a command as its distance from PARBOX_CMD_SETTING, then its text or, if that is empty,
// its number: setting dpi gives 0:dpi, label_size 250 gives 6:250.
std::string listing(const char *text)
{
    std::string all;
    for (const parbox_statement &each : parbox_parse_layout(text))
        all += std::to_string(each.command - PARBOX_CMD_SETTING) + ":" +
               (each.text.empty() ? std::to_string(each.number) : each.text) + " ";
    return all;
}

} // namespace

TEST(parbox_layout, reads_statements_with_their_arguments)
{
    // Commands are matched by case, so Setting is skipped like any unknown word. A number too
    // large for an int stops at 2147483647.
    const struct {
        const char *text, *expected;
    } cases[] = {
        {nullptr, ""},
        {"", ""},
        {"setting dpi\nsetting \"jpeg_quality\" separator\n", "0:dpi 0:jpeg_quality 1:0 "},
        {"notebook page Scan setting dpi page_other \"All others\"", "2:0 3:Scan 0:dpi 4:All others "},
        {"page \"One\" \"unused\" page_all Two setting dpi", "3:One 5:Two 0:dpi "},
        {"page lang_get(\"parbox\", \"Other\") setting dpi", "3:Other 0:dpi "},
        {"label_size 250 settings_size \"380px\" fixed_size 40 debug 0", "6:250 7:380 8:40 14:0 "},
        {"label_size 99999999999999999999", "6:2147483647 "},
        {"display_list display_only_list all_settings frame nop halt", "11:0 11:0 10:0 9:0 15:0 13:0 "},
        {"setting dpi ; what / 12 \"text\" Setting setting speed", "0:dpi 0:speed "},
    };
    for (const auto &[text, expected] : cases)
        EXPECT_EQ(listing(text), expected) << text;
}

// What follows a fault is still there.
TEST(parbox_layout, says_what_has_no_argument_and_goes_on)
{
    testing::internal::CaptureStdout();
    EXPECT_EQ(listing("setting 12 page = label_size wide page lang_get(\"parbox\") setting dpi"), "0:dpi ");
    EXPECT_EQ(listing("setting \"not closed\nsetting dpi"), "0:dpi ");
    EXPECT_EQ(listing("setting setting dpi page"), "0:dpi ");
    const std::string said = testing::internal::GetCapturedStdout();
    EXPECT_NE(said.find("parbox_parse_layout: ERROR: setting >12<\n"), said.npos) << said;
    // One line for each fault: four in the first text, one for the open quote, two in the last
    // text.
    EXPECT_EQ(std::count(said.begin(), said.end(), '\n'), 7) << said;
}
