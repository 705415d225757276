/*
 * Builds windows from script text, works them with keys, clicks and signals, and checks the
 * widgets that result. The text goes through kvn_script_load_from_mem and kvn_script_exec, or
 * through layout, which finds widgets by their id; mistakes in it are looked up in script->errors.
 * Widgets also answer to signals sent by name, without being touched themselves. The notebook case
 * changes KVN_ENV.cfg and global_prop.workspace, which the whole process shares.
 */
#include "commands/activity.h"
#include "config/global_prop.h"
#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "dialog/user.h"
#include "every_element.h"
#include "layout.h"
#include "script/signal_command.h"
#include "script/signal_widgets.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;

TEST(elements, every_one_is_built)
{
    user_talk_set({});
    const kvn_script_ptr script = kvn_script_load_from_mem(EVERY_ELEMENT, "test");
    ASSERT_TRUE(script);
    for (const char *id : {"window", "assistant", "alone"}) {
        GtkWidget *widget = kvn_script_exec(*script, id, nullptr);
        ASSERT_TRUE(widget) << id;
        EXPECT_THAT(script->errors, IsEmpty()) << id;
        gtk_widget_show_all(widget);
        while (gtk_events_pending())
            gtk_main_iteration();
        gtk_widget_destroy(widget);
    }
    const std::weak_ptr<kvn_script> held = script;
    // A weak pointer does not count itself, so 1 means that the local script is the only owner
    // left after the widgets are destroyed.
    EXPECT_EQ(held.use_count(), 1); // no widget keeps it for ever
}

TEST(elements, a_window_has_hotkeys_and_closes_by_its_signal)
{
    user_talk_set({});
    const kvn_script_ptr script = kvn_script_load_from_mem(EVERY_ELEMENT, "test");
    GtkWidget *window = kvn_script_exec(*script, "window", nullptr);
    ASSERT_TRUE(window);
    // GTK sets the variable to null when the window goes, which is how the end of this test can
    // tell that it closed. Without this the pointer would dangle.
    g_object_add_weak_pointer(G_OBJECT(window), reinterpret_cast<gpointer *>(&window));
    EXPECT_STREQ(gtk_window_get_title(GTK_WINDOW(window)), "Reading room");
    EXPECT_EQ(kvn_script_signal_send("signal-setup"), 1); // it is there
    gtk_widget_show(window);
    press(window, GDK_KEY_w, GDK_CONTROL_MASK); // of "Close" in its menu
    while (gtk_events_pending())
        gtk_main_iteration();
    EXPECT_FALSE(window);
    EXPECT_FALSE(script->accel_group);
}

TEST(elements, a_refused_key_does_not_come_behind_its_message)
{
    // The key 0x77 is "w" and the modifier 4 is Control, the same keys that are pressed below.
    const kvn_script_ptr script = kvn_script_load_from_mem(
        R"(item top "window" { init_accel_group = 1; item menu_bar { item menu_item { item menu {
               item menu_item { signal = "signal-test-do"; hotkey_enable = 0; key = 0x77; modifier = 4; }
           } } } })",
        "test");
    GtkWidget *const window = kvn_script_exec(*script, "window", nullptr);
    int done = 0;
    kvn_script_signal_listen(window, {{"signal-test-do", [&done] { ++done; }}});
    gtk_widget_show_all(window);
    const auto can_do = [](bool on) { kvn_script_signal_set_sensitive(nullptr, "signal-test-do", on); };
    running scan(ACTIVE_SCAN);
    can_do(false);
    // Plays a user who answers the message late: by then the scan is over and the command is
    // allowed again. The key pressed before must still not run it, so done stays 0 until the key
    // is pressed a second time.
    const user reads_late([&](GtkWidget *message) {
        scan = {};
        can_do(true);
        press(message, GDK_KEY_Return);
    });
    press(window, GDK_KEY_w, GDK_CONTROL_MASK);
    EXPECT_EQ(done, 0);
    press(window, GDK_KEY_w, GDK_CONTROL_MASK);
    EXPECT_EQ(done, 1);
    gtk_widget_destroy(window);
}

TEST(elements, menu_items_stand_where_they_say)
{
    // "first" goes to the front. "third" then counts places from zero with "first" included, so 2
    // puts it between "a" and "b".
    layout window(R"(item menu_bar { item menu_item { item menu "menu" {
        item menu_item "a" { }
        item menu_item "b" { }
        item menu_separator_item "first" { prepend = 1; }
        item menu_image_item "third" { prepend = 1; insert = 2; }
    } } })");
    GList *entries = gtk_container_get_children(GTK_CONTAINER(window.at("menu")));
    int place = 0;
    for (const char *id : {"first", "a", "third", "b"})
        EXPECT_EQ(g_list_index(entries, window.at(id)), place++) << id;
    g_list_free(entries);
}

TEST(elements, one_in_a_wrong_place_is_told_and_the_rest_built)
{
    const struct {
        const char *text, *error;
    } cases[] = {{"item menu_image_item { }", "parent must be a GTK_MENU_SHELL"},
                 {"item menu_check_item { }", "parent must be a GTK_MENU_SHELL"},
                 {"item menu_separator_item { }", "parent must be a GTK_MENU_SHELL"},
                 {"item notebook_vbox { item label { } }", "parent must be a SCR_NOTEBOOK"},
                 {"item assistant_page { item label { } }", "parent must be a GTK_ASSISTANT"}};
    for (const auto &row : cases) {
        layout window(std::string(row.text) + " item label \"next\" { }");
        EXPECT_THAT(window.script->errors, Contains(HasSubstr(row.error))) << row.text;
        EXPECT_TRUE(window.at("next")) << row.text;
    }
    // These differ from the cases above: the label that follows the wrong item is missing as well.
    for (const char *text :
         {"item menu_item { }", "item menu { }", "item tool_radio_button { }",
          "item frame { item tool_button { } }", "item file_sel_read { }", "item image { }"})
        EXPECT_FALSE(layout(std::string(text) + " item label \"next\" { }").at("next")) << text;
}

TEST(elements, a_notebook_remembers_its_page_for_each_workspace)
{
    const temp_folder folder;
    KVN_ENV.cfg = kvn_cfg_new((folder / "settings").c_str(), LOCK_MODE_NONE);
    // "First" is written last but has position 0, so the pages are First, Scan, View, and page 2
    // is "View".
    layout window(R"(
        item notebook "side" { item notebook_vbox { label = "Scan"; } item notebook_vbox { label = "View"; }
                               item notebook_vbox { label = "First"; position = 0; } }
        item notebook { item notebook_vbox { label = "One"; } item notebook_vbox { label = "Two"; } })");
    GtkNotebook *side = GTK_NOTEBOOK(window.at("side"));
    EXPECT_STREQ(gtk_notebook_get_tab_label_text(side, gtk_notebook_get_nth_page(side, 0)), "First");
    gtk_notebook_set_current_page(side, 2);
    kvn_script_signal_send("signal-workspace-save");
    EXPECT_THAT(read_text(folder / "settings"), HasSubstr("ScrNotebook")); // the one without an id

    global_prop.workspace = "02";
    // Page 1 is chosen to tell the two loads apart: workspace "02" has nothing saved and leaves
    // it, while "01" brings back page 2.
    gtk_notebook_set_current_page(side, 1);
    kvn_script_signal_send("signal-workspace-load"); // nothing is known of this one
    EXPECT_EQ(gtk_notebook_get_current_page(side), 1);
    global_prop.workspace = "01";
    kvn_script_signal_send("signal-workspace-load");
    EXPECT_EQ(gtk_notebook_get_current_page(side), 2);
}

TEST(elements, the_log_panel_keeps_the_last_lines)
{
    layout window("item dbg \"log\" { }");
    for (int i = 1; i <= 600; ++i)
        kvn_script_signal_send("signal-intern-dbg-msg",
                               ("cmd=1&text=line%20" + std::to_string(i) + "%0a").c_str());
    GtkWidget *view =
        find_widget(window.at("log"), [](GtkWidget *widget) { return GTK_IS_TEXT_VIEW(widget); });
    GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(view));
    EXPECT_EQ(gtk_text_buffer_get_line_count(buffer), 501);
    GtkTextIter start, end;
    gtk_text_buffer_get_start_iter(buffer, &start);
    end = start;
    gtk_text_iter_forward_to_line_end(&end);
    gchar *first = gtk_text_buffer_get_text(buffer, &start, &end, FALSE);
    EXPECT_STREQ(first, "line 101"); // the last line is empty
    g_free(first);

    click(find_button(window.at("log"), "Clear"));
    EXPECT_EQ(gtk_text_buffer_get_char_count(buffer), 0);
}

TEST(elements, the_image_panel_shows_a_position_once)
{
    layout window("item img_mng_dbg \"images\" { }");
    // Sends a message and reads the name from the entry that shares a parent with the label "Image
    // name".
    const auto name_after = [&](const char *message) {
        kvn_script_signal_send("signal-intern-img-mng-changed", message);
        GtkWidget *row = gtk_widget_get_parent(find_label(window.at("images"), "Image name"));
        return std::string(gtk_entry_get_text(
            GTK_ENTRY(find_widget(row, [](GtkWidget *widget) { return GTK_IS_ENTRY(widget); }))));
    };
    EXPECT_EQ(name_after("pos_list=3&pos_image=1&image_name=a"), "a");
    // The same list and image position as before is ignored, even with another name, unless
    // reload=1 is given. A new pos_list counts as a new position.
    EXPECT_EQ(name_after("pos_list=3&pos_image=1&image_name=b"), "a");
    EXPECT_EQ(name_after("pos_list=3&pos_image=1&image_name=b&reload=1"), "b");
    EXPECT_EQ(name_after("pos_list=4&pos_image=1&image_name=c"), "c");
    // A changed job makes the panel forget the position, so the same one is taken again and "d"
    // replaces "c".
    kvn_script_signal_send("signal-kvn-job-changed");
    EXPECT_EQ(name_after("pos_list=4&pos_image=1&image_name=d"), "d");
}
