/*
 * Checks where hotkey views are read and written when a user's own view lies over a shipped one.
 * Both tests fill the global KVN_ENV.view first, since loading, saving and copying are told just
 * the name of a view. The first test is one long chain: files written by a step are what the next
 * ones look up, so its steps cannot change places. The second compares loaded buttons with the
 * text of the shipped script.
 */
#include "hotkeys/hotkey_view.h"

#include "config/kvn_env.h"
#include "hotkeys/hotkey_db.h"
#include "platform/data_path.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

#include <algorithm>

static hotkey_src binds(int key, const char *id)
{
    hotkey_src src;
    src.pages.resize(1);
    src.pages[0].buttons.resize(1);
    src.pages[0].buttons[0].remote_id = id;
    src.pages[0].buttons[0].key_value = key;
    return src;
}

TEST(hotkey_view, the_first_save_keeps_what_is_shipped)
{
    const temp_folder folder;
    // With the shipped folder as the custom one, this save makes the menu that later counts as a
    // system file.
    KVN_ENV.view = {.custom = folder / "shipped", .system = folder / "none", .active = ""};
    const auto sets = hotkey_page_sets();
    ASSERT_EQ(hotkey_view_save("default", sets[1], binds(0xffbe, "menu-id")), 0);

    KVN_ENV.view = {.custom = folder / "own", .system = folder / "shipped", .active = folder / "own/default"};
    ASSERT_EQ(hotkey_view_save("default", sets[0], binds(0xffc2, "bar-id")), 0);
    EXPECT_EQ(hotkey_view_load("default", sets[0])->pages[0].buttons[0].remote_id, "bar-id");
    EXPECT_EQ(hotkey_view_load("default", sets[1])->pages[0].buttons[0].remote_id, "menu-id");
    EXPECT_TRUE(hotkey_view_load("default", sets[2])->pages.empty());
    EXPECT_EQ(kvn_env_check_view_file("scripte", "kvn-sidebar.kvn-scr"),
              folder / "own/default/scripte/kvn-sidebar.kvn-scr");
    EXPECT_EQ(kvn_env_check_view_file("scripte", "kvn-menu.kvn-scr"),
              folder / "shipped/default/scripte/kvn-menu.kvn-scr");
    // The two keys were saved in different folders, yet one database must have both.
    const auto db = hotkey_db_read(kvn_env_check_view_file("scripte-src", "kvn-hotkey-db.kvn-cfg").c_str());
    ASSERT_TRUE(db);
    EXPECT_TRUE(hotkey_db_find(*db, "key-todo-0000ffc2-00000000"));
    EXPECT_TRUE(hotkey_db_find(*db, "key-todo-0000ffbe-00000000"));

    // A copy has all of it, but is no second one of its name.
    folder.file("own/default/info.kvn-cfg", "version=0\n");
    ASSERT_EQ(hotkey_view_copy("default", "mine"), 0);
    EXPECT_EQ(hotkey_view_load("mine", sets[0])->pages[0].buttons[0].remote_id, "bar-id");
    EXPECT_EQ(hotkey_view_load("mine", sets[1])->pages[0].buttons[0].remote_id, "menu-id");
    KVN_ENV.view.active = folder / "own/mine";
    EXPECT_EQ(kvn_env_check_view_file("scripte", "kvn-menu.kvn-scr"),
              folder / "own/mine/scripte/kvn-menu.kvn-scr");
    EXPECT_EQ(kvn_env_check_view_file("", "info.kvn-cfg"), "");
    KVN_ENV.view.active = folder / "own/default";

    // Without a page, a menu of the user's own does not hide the shipped one.
    for (const hotkey_src &src : {binds(0xffbf, "own-id"), hotkey_src()})
        ASSERT_EQ(hotkey_view_save("default", sets[1], src), 0);
    // The loop first stores a menu with a page, then an empty one, after which the lookup has to
    // return to the shipped file.
    EXPECT_EQ(kvn_env_check_view_file("scripte", "kvn-menu.kvn-scr"),
              folder / "shipped/default/scripte/kvn-menu.kvn-scr");
}

TEST(hotkey_view, the_buttons_of_the_whole_screen_are_there_to_be_edited)
{
    KVN_ENV.view = {.custom = "none", .system = data_path("views"), .active = ""};
    const auto set =
        std::ranges::find(hotkey_page_sets(), std::string("img-mng-sidebar"), &hotkey_page_set::name);
    const hotkey_src src = hotkey_view_load("default", *set).value();
    ASSERT_EQ(src.pages.size(), 1u);
    const std::string shown = read_text(data_path("views/default/scripte/img-mng-sidebar.kvn-scr"));
    // The search goes on from the last match, so the script must have the buttons in the same
    // order. After a miss, at is npos and the later buttons are not found either.
    size_t at = 0, count = 0;
    for (const hotkey_button &button : src.pages[0].buttons) {
        at = shown.find("signal = \"" + button.commands.at(0).command + "\"; label = lang_get_string(\"" +
                            button.language_group + "\", \"" + button.language_text + "\")",
                        at);
        EXPECT_NE(at, std::string::npos) << button.language_text;
        ++count;
    }
    // Counts down once for each item in the script, so zero means that no button is missing from
    // the page. More items than buttons wrap the unsigned count, which is not zero either.
    for (at = 0; (at = shown.find("item button", at)) != std::string::npos; ++at)
        --count;
    EXPECT_EQ(count, 0u);
}
