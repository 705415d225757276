/*
 * Checks the table of script signals, its extension at run time, and the files that hide or
 * describe signals. Widgets are registered under a signal name first, and the calls after that are
 * judged by the visibility of those widgets or by what is read back from a file. The table and the
 * widget registry outlast a single call, so the steps within a test build on each other and their
 * order matters.
 */
#include "script/signal_properties.h"

#include "config/kvn_cfg.h"
#include "script/signal_widgets.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

#include <map>

TEST(signal_table, has_each_hotkey_once_in_a_program)
{
    std::map<std::tuple<int, unsigned, unsigned>, std::string> taken;
    for (const signal_properties &row : script_signal_get_properties_table())
        if (row.key) {
            // Looking up a new key inserts an empty string, so the first row with a combination
            // passes. A second row with the same program, key and modifier finds the earlier name
            // there, and the failure message shows both.
            std::string &other = taken[{row.app, row.key, row.modifier}];
            EXPECT_EQ(other, "") << row.name;
            other = row.name;
        }
}

TEST(kvn_script_signal_check_config_file, hides_what_a_scanner_cannot_do)
{
    GtkWidget *settings = gtk_button_new(), *own = gtk_button_new();
    kvn_script_signal_add_widget(nullptr, settings, nullptr, "signal-kvn-settings", UPDATE_ON);
    kvn_script_signal_add_widget(nullptr, own, nullptr, "signal-of-a-user", UPDATE_ON);
    const temp_folder folder;
    const std::string file = folder.file("signal-cfg", "group \"signal-check\" {\n"
                                                       "  disable \"signal-kvn-settings\"\n"
                                                       "  disable \"signal-unknown\"\n"
                                                       "}\n");
    kvn_script_signal_check_config_file(file.c_str());
    EXPECT_FALSE(gtk_widget_get_visible(settings));
    EXPECT_TRUE(gtk_widget_get_visible(own));
    // A path without a file leaves the last result in force, so the widget stays hidden; only the
    // null path further down lifts it.
    kvn_script_signal_check_config_file((folder / "none").c_str());
    EXPECT_FALSE(gtk_widget_get_visible(settings));
    kvn_script_signal_check_config_file(nullptr);
    EXPECT_TRUE(gtk_widget_get_visible(settings));

    EXPECT_EQ(kvn_script_signal_enable("signal-of-a-user", false), 0);
    EXPECT_FALSE(gtk_widget_get_visible(own));
    kvn_script_signal_check_config_file(nullptr);
    EXPECT_TRUE(gtk_widget_get_visible(own));
}

TEST(script_signal_add_properties, describes_a_signal_that_a_widget_has_asked_for_before)
{
    const signal_properties &asked = script_signal_get_properties("signal-of-a-view");
    EXPECT_EQ(asked.states, STATE_ALL);
    const signal_properties described = {.icon = "stop", .typ = 2, .states = STATE_VIEWER};
    // The address has to stay the same, because a widget may keep the reference it got earlier.
    // The entry is filled in place and keeps its name, which the description leaves null.
    EXPECT_EQ(&script_signal_add_properties("signal-of-a-view", &described), &asked);
    EXPECT_STREQ(asked.icon, "stop");
    EXPECT_STREQ(asked.name, "signal-of-a-view");
    EXPECT_EQ(script_signal_add_properties("signal-stop", &described).typ, 1); // has its row
}

TEST(script_signal_cfg_write, keeps_what_a_user_added)
{
    const temp_folder folder;
    EXPECT_EQ(script_signal_cfg_write((folder / "none").c_str()), 1);
    const std::string file =
        folder.file("x.kvn-signals", "group \"signal-stop\" { string messages \"mine\" int key 5 }");
    EXPECT_EQ(script_signal_cfg_write(file.c_str()), 0);
    const auto cfg = kvn_cfg_read(file.c_str());
    ASSERT_TRUE(cfg);
    // The added text survives the rewrite, while the key goes from 5 back to the value of the
    // table.
    EXPECT_EQ(kvn_cfg_id_get_str(cfg->root, "signal-stop.messages", ""), "mine");
    EXPECT_EQ(kvn_cfg_id_get_int(cfg->root, "signal-stop.key", 0), 0xff1b);
    EXPECT_EQ(kvn_cfg_id_get_uint(cfg->root, "signal-kvn-single-scan.flags", 0), 0x435u);
    EXPECT_EQ(kvn_cfg_group_count(cfg->root, ""), 286u); // one signal has two rows
}
