/*
 * Holds the shipped signals file against the table of signals in the program. The first test lets
 * the program write into a copy, which must not change it, and looks for groups that the table
 * does not have. The second goes the other way, from the table to the file, and checks flags and
 * names. The third runs the forms stored in the file and sends messages through them.
 */
#include "config/kvn_cfg.h"
#include "platform/data_path.h"
#include "script-widgets/scr_cfg_box.h"
#include "script/signal_properties.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

#include <map>
#include <set>

// The shipped description of the signals, which the editors offer to the user.

namespace
{

// The one bit in which file and table may differ, so it is masked out when their flags are
// compared.
constexpr unsigned FOR_USERS = 0x4;

std::shared_ptr<kvn_cfg> shipped() { return kvn_cfg_read(data_path("scripte/kvn.kvn-signals").c_str()); }

} // namespace

// Users' layouts, hotkeys and signal lists rely on each signal and on what is known of it.
TEST(kvn_signals, say_what_the_table_says)
{
    // The writer works on the file it is given, so it gets a copy and the shipped file stays as it
    // is.
    const temp_folder folder;
    const std::string text = read_text(data_path("scripte/kvn.kvn-signals")),
                      copy = folder.file("copy", text);
    ASSERT_EQ(script_signal_cfg_write(copy.c_str()), 0);
    // EXPECT_EQ would print both files in full when they differ. This prints the hint instead.
    EXPECT_TRUE(read_text(copy) == text)
        << "where that is meant: build/bin/kvn-test signal-cfg-write data/scripte/kvn.kvn-signals";

    std::set<std::string> known;
    for (const signal_properties &row : script_signal_get_properties_table())
        known.insert(row.name);
    const auto cfg = shipped();
    ASSERT_TRUE(cfg);
    kvn_cfg_group_foreach(cfg->root, "", [&known](kvn_cfg_item &group) {
        EXPECT_TRUE(known.contains(group.name())) << group.name() << " has left the table";
    });
}

TEST(kvn_signals, name_all_that_users_may_choose)
{
    const auto cfg = shipped();
    ASSERT_TRUE(cfg);
    std::map<std::string, std::string> named; // by their signals, of which one has two rows
    for (const signal_properties &row : script_signal_get_properties_table()) {
        // A signal without a group ends the test here, before the group is read.
        kvn_cfg_item *group = cfg->root.child(row.name);
        ASSERT_TRUE(group) << row.name << ": kvn-test signal-cfg-write adds it";
        const unsigned flags = kvn_cfg_id_get_uint(*group, "flags", 0);
        // For example, 0x5 in the table and 0x1 in the file agree, as both leave 0x1.
        EXPECT_EQ(flags & ~FOR_USERS, row.flags & ~FOR_USERS) << row.name;
        const kvn_cfg_lang_text *button = kvn_cfg_id_get_lang(*group, "button_text"),
                                *tooltip = kvn_cfg_id_get_lang(*group, "tooltip_text");
        // A missing text and an empty one both mean no name. A signal that the file keeps from
        // users must have no name and must not be meant for them in the table either.
        const bool has_name = button && !button->text.empty();
        // The scan tool saves into the job: nobody answers this one.
        EXPECT_TRUE(flags & FOR_USERS || !(row.flags & FOR_USERS || has_name) ||
                    std::string_view(row.name) == "signal-tool-save-image")
            << row.name;
        if (!(flags & FOR_USERS))
            continue;
        ASSERT_TRUE(button && tooltip) << row.name;
        EXPECT_FALSE(tooltip->text.empty());
        // Keyed by signal, so a second row of the same signal replaces the first and is not taken
        // for a clash of names below.
        named[row.name] = button->text;
    }
    std::set<std::string> names;
    for (const auto &[signal, name] : named)
        EXPECT_TRUE(names.insert(name).second) << "two are named alike: " << name;
}

TEST(kvn_signals, messages_are_chosen_in_a_form)
{
    const auto cfg = shipped();
    ASSERT_TRUE(cfg);
    const std::pair<const char *, const char *> cases[] = {
        {"signal-img-mng-set-insert-mode", "state=off"}, {"signal-img-mng-set-mode", "mode=replace"},
        {"signal-img-mng-window-count", "x=3&y=2"},      {"signal-img-mng-set-viewer-x-y", "x=3&y=2"},
        {"signal-img-mng-goto-image", "pos=7"},          {"signal-view-set-tool", "tool=zoom_plus"},
        {"signal-img-mng-set-tool", "tool=rot180"},      {"signal-img-mng-cmd", "cmd=list-missing-files"},
        {"signal-kvn-cmd", "cmd=pop-scanner"},           {"signal-script-settings-file", "file=/a b"},
        {"signal-set-variable", "batch_delay=3"},        {"signal-tool-asplit", "state=off"}};
    for (const auto &[signal, message] : cases) {
        // The form is itself a script, kept as a string in the group.
        const std::string form = kvn_cfg_id_get_str(*cfg->root.child(signal), "messages", "");
        const kvn_script_ptr script = kvn_script_load_from_mem(form, signal);
        ASSERT_TRUE(script) << form;
        GtkWidget *window = gtk_vbox_new(FALSE, 0);
        // A new widget has a floating reference. Taking it over keeps the box valid through
        // gtk_widget_destroy until the unref.
        g_object_ref_sink(window);
        GtkWidget *box = kvn_script_exec(*script, "message-box", window);
        ASSERT_TRUE(box) << signal;
        // A round trip: the message fills the fields, and the fields must give the same text
        // again, with "x=3&y=2" in that order and the blank in "/a b" unchanged.
        scr_cfg_box_set_var_val_str(box, message);
        EXPECT_EQ(scr_cfg_box_get_var_val_str(box), message);
        gtk_widget_destroy(window);
        g_object_unref(window);
    }
}
