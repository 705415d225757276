/*
 * Writes a panel script from a list of keys and reads the button titles and one command back out
 * of its text.
 */
#include "hotkeys/hotkey_panel.h"

#include "temp_folder.h"

#include <gmock/gmock.h>

TEST(hotkey_gen_edip_script, has_a_button_for_each_key_with_an_id)
{
    hotkey_file file;
    for (const char *text : {"Single Scan", "Finalize all jobs", "Placeholder", "", "\"a\\ b", "6", "7"})
        file.keys.push_back({.button_text = text, .remote_id = "id \"1\""});
    // Has a text but no id, so it must add no eighth title.
    file.keys.push_back({.button_text = "none"});
    const temp_folder folder;
    ASSERT_EQ(hotkey_gen_edip_script(file, (folder / "script").c_str()), 0);
    const std::string text = read_text(folder / "script");
    std::vector<std::string> titles;
    for (size_t at = 0; (at = text.find("      title = ", at)) != std::string::npos;) {
        // Skips the 14 characters of the searched text, leaving the title up to the line's end.
        at += 14;
        titles.push_back(text.substr(at, text.find('\n', at) - at));
    }
    EXPECT_THAT(titles, testing::ElementsAre("\"Single|Scan\";", "\"Finalize|all\";", "\"Placehold|r\";",
                                             "\"Missing|Title\";", "\"\\\"a\\\\|b\";", "\"6|\";", "\"7|\";"));
    // The id is escaped twice, once inside the command and once inside the script's string.
    EXPECT_NE(text.find("cmd   = \"set button \\\"id \\\\\\\"1\\\\\\\"\\\";\";"), std::string::npos) << text;
}
