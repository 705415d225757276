/*
 * Saves an example tree, loads it again and compares the fields, then builds the database of
 * bindings from several saved trees. The trees go through files in a temporary folder, since
 * hotkey_db_create takes paths and not trees. The database is looked up by names made from a key
 * or a MIDI message, and each entry leads to the remote id of a page or button.
 */
#include "hotkeys/hotkey_db.h"

#include "temp_folder.h"

#include <gmock/gmock.h>

namespace
{

hotkey_src example()
{
    hotkey_src src;
    // The first page stays empty, so it has no id until the tree is saved and loaded.
    src.pages.resize(2);
    src.focus = 1;
    hotkey_page &page = src.pages[1];
    page.language_text = "Page \"two\"\n";
    page.remote_id = "page-id";
    page.key_value = 0xffbf;
    page.key_label = "F2";
    page.buttons.resize(2);
    page.focus = 1;
    hotkey_button &button = page.buttons[1];
    button.language_group = "user-view";
    button.language_text = "Scan \\ save";
    button.remote_id = "button-id";
    button.key_value = 0xffc2;
    button.key_label = "F5";
    button.midi = {0xb0, 0x40, 0x7f};
    button.commands = {{CMD_SIGNAL, "signal-x", "a=\"1\"", "A is 1"}, {CMD_UNTIL, "until", "3"}};
    // This element carries script text with quotes, braces and line breaks, which has to survive
    // saving unchanged.
    page.buttons[0].typ = hotkey_element::WIDGET;
    page.buttons[0].widget_str = "item label \"a\" {\n  label = \"x\";\n}";
    return src;
}

} // namespace

TEST(hotkey_src, is_the_same_after_saving)
{
    const temp_folder folder;
    const std::string file = folder / "kvn-sidebar.hotkey-src";
    ASSERT_EQ(clv_hotkey_list_save(example(), file.c_str()), 0);
    const auto src = clv_hotkey_list_load(file.c_str());
    ASSERT_TRUE(src);
    ASSERT_EQ(src->pages.size(), 2u);
    EXPECT_EQ(src->focus, 1);
    EXPECT_GE(src->pages[0].remote_id.size(), 2u); // it had none
    // Only page is a reference. The & does not extend to was, which is a copy and so outlives the
    // temporary tree.
    const hotkey_page &page = src->pages[1], was = example().pages[1];
    EXPECT_EQ(page.language_text, was.language_text);
    EXPECT_EQ(page.key_value, was.key_value);
    EXPECT_EQ(page.focus, 1);
    ASSERT_EQ(page.buttons.size(), 2u);
    EXPECT_EQ(page.buttons[0].widget_str, was.buttons[0].widget_str);
    const hotkey_button &button = page.buttons[1];
    EXPECT_EQ(button.language_text, "Scan \\ save");
    EXPECT_EQ(button.remote_id, "button-id");
    EXPECT_EQ(button.key_label, "F5");
    EXPECT_EQ(button.midi.data1, 0x40);
    ASSERT_EQ(button.commands.size(), 2u);
    EXPECT_EQ(button.commands[0].argument, "a=\"1\"");
    EXPECT_EQ(button.commands[0].msg_translated, "A is 1");
    EXPECT_EQ(button.commands[1].typ, CMD_UNTIL);
}

TEST(hotkey_db, holds_what_all_trees_bind)
{
    const temp_folder folder;
    const std::string first = folder / "first", second = folder / "second", file = folder / "db";
    hotkey_src other;
    other.pages.resize(1);
    other.pages[0].remote_id = "other-id";
    other.pages[0].key_value = 0xffbf; // takes the page's key
    ASSERT_EQ(clv_hotkey_list_save(example(), first.c_str()), 0);
    ASSERT_EQ(clv_hotkey_list_save(other, second.c_str()), 0);
    // The missing file in the middle is passed over and the call still succeeds.
    ASSERT_EQ(hotkey_db_create({first, folder / "missing", second}, file.c_str()), 0);

    const auto db = hotkey_db_read(file.c_str());
    ASSERT_TRUE(db);
    // F5, the pedal and 0xffbf. Both trees bind the last one, which makes one entry and not two.
    ASSERT_EQ(db->size(), 3u);
    const auto id = [&](const char *name) {
        const hotkey_db_entry *entry = hotkey_db_find(*db, name);
        return entry ? entry->id : "";
    };
    EXPECT_EQ(id("key-todo-0000ffc2-00000000"), "button-id");
    // The name holds the status and the controller but not the value 7f, so the pedal is found in
    // any position. With status b1 nothing is found.
    EXPECT_EQ(id("midi-b0-40"), "button-id");
    // The second tree comes later in the list and wins the key from page-id.
    EXPECT_EQ(id("key-todo-0000ffbf-00000000"), "other-id");
    EXPECT_EQ(id("midi-b1-40"), "");
    const hotkey_labels labels = hotkey_db_get_label(*db, "button-id");
    EXPECT_EQ(labels.key, "F5");
    EXPECT_EQ(labels.midi, "control change  40     value     7f  ");

    // A tree that cannot be read takes no binding away.
    const std::string before = read_text(file), broken = folder.file("broken", "}{");
    // Unlike a file that is missing, one that is there but cannot be parsed makes the whole call
    // fail.
    EXPECT_NE(hotkey_db_create({first, broken}, file.c_str()), 0);
    EXPECT_EQ(read_text(file), before);
}
