/*
 * Checks the rows a dialog is built from: sizes under long labels, a combo box with a filter, an
 * entry that drops keys, and a path combo with a history. Sizes, rows and text are read back from
 * the GTK widgets after each change. The entry has to be shown and focused to get keys. The path
 * combo needs KVN_ENV pointed at a temporary folder first, because its setting and its history are
 * looked up there.
 */
#include "dialog/dialog_rows.h"

#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "dialog/clv_int_str_entry.h"
#include "dialog/clv_path_combo.h"
#include "temp_folder.h"
#include "user.h"

#include <gmock/gmock.h>

TEST(dialog_rows, show_the_whole_of_a_long_translation)
{
    GtkWidget *dialog = clv_dialog_new();
    GtkWidget *button = clv_dialog_add_button(dialog, nullptr, "Ok", nullptr, {});
    GtkRequisition small, large;
    gtk_widget_size_request(button, &small);
    // A short label gets the common button width; a longer one makes the button wider.
    EXPECT_EQ(small.width, dialog_get_button_x_size());
    gtk_button_set_label(GTK_BUTTON(button), "Auf die Einstellungen bei der Auslieferung setzen");
    gtk_widget_size_request(button, &large);
    EXPECT_GT(large.width, small.width);

    clv_dialog_add_entry(dialog, nullptr, "Verzeichnis");
    gtk_widget_size_request(find_label(dialog, "Verzeichnis"), &small);
    clv_dialog_add_entry(dialog, nullptr, "Oberstes Verzeichnis der aufgenommenen Bilder");
    gtk_widget_size_request(find_label(dialog, "Oberstes Verzeichnis der aufgenommenen Bilder"), &large);
    // The label of an entry keeps its width, so the long text wraps and takes height instead.
    EXPECT_EQ(large.width, small.width);
    EXPECT_GT(large.height, small.height);
    gtk_widget_destroy(dialog);
}

TEST(clv_dialog_combo, shows_and_selects_what_passes_the_filter)
{
    GtkWidget *dialog = clv_dialog_new(), *combo = clv_dialog_add_combo_box(dialog, nullptr, "Scanner");
    // Two rows share each filter bit: ids 1 and 2 have 1, ids 3 and 4 have 2, ids 5 and 6 have 4.
    // So filter 2 shows two rows, and 255 covers the three bits and shows six.
    for (int id = 1; id <= 6; ++id)
        clv_dialog_combo_add_entry(combo, {"Row " + std::to_string(id), "value " + std::to_string(id), "", id,
                                           1u << ((id - 1) / 2), nullptr});
    const auto shown = [combo] {
        return gtk_tree_model_iter_n_children(gtk_combo_box_get_model(GTK_COMBO_BOX(combo)), nullptr);
    };
    const auto active = [combo] {
        const clv_combo_row *row = clv_dialog_combo_get(combo);
        return row ? row->id : -1;
    };
    EXPECT_EQ(shown(), 6);
    EXPECT_EQ(active(), -1);
    clv_dialog_combo_set_entry_by_id(combo, 4);
    // A choice can mark the dialog as changed. The mark is cleared here so that the check below
    // sees the refilter alone.
    clv_dialog_set_changed(dialog, false);
    clv_dialog_combo_box_refilter(combo, 2);
    EXPECT_EQ(shown(), 2);
    EXPECT_EQ(active(), 4) << "what is chosen stays";
    EXPECT_FALSE(clv_dialog_get_changed(dialog));
    clv_dialog_combo_set_entry_by_id(combo, 1);
    EXPECT_EQ(active(), 3) << "a hidden row gives the first one shown";
    EXPECT_TRUE(clv_dialog_get_changed(dialog));
    clv_dialog_combo_box_refilter(combo, 255);
    EXPECT_EQ(shown(), 6);
    clv_dialog_combo_set_entry_by_string(combo, "value 6");
    EXPECT_EQ(active(), 6);
    clv_dialog_combo_clr(combo);
    EXPECT_EQ(active(), -1);
    gtk_widget_destroy(dialog);
}

TEST(clv_int_str_entry, takes_numbers_only_when_told_to)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *entry = clv_int_str_entry_new();
    gtk_container_add(GTK_CONTAINER(window), entry);
    gtk_widget_show_all(window);
    gtk_widget_grab_focus(entry);
    // Starts from an empty entry each time. With INT_STR_DIGITS the letter is dropped but the
    // slash passes, so the five keys give 12/3.
    const auto type = [entry] {
        gtk_entry_set_text(GTK_ENTRY(entry), "");
        for (const guint key : {GDK_KEY_1, GDK_KEY_2, GDK_KEY_a, GDK_KEY_slash, GDK_KEY_3})
            press(entry, key);
        return std::string(gtk_entry_get_text(GTK_ENTRY(entry)));
    };
    clv_int_str_entry_set_policy(entry, INT_STR_DIGITS);
    EXPECT_EQ(type(), "12/3");
    clv_int_str_entry_clr_policy(entry, INT_STR_DIGITS);
    EXPECT_EQ(type(), "12a/3");
    gtk_widget_destroy(window);
}

TEST(clv_path_combo, remembers_the_folders_used_lately)
{
    const temp_folder folder;
    KVN_ENV.path_user_cfg = folder.path();
    KVN_ENV.path_all_user_cfg = folder / "all";
    KVN_ENV.cfg = kvn_cfg_new((folder / "program.cfg").c_str(), LOCK_MODE_NONE);
    clv_path_combo_use use;
    use.file = "paths.cfg";
    use.cfg_id = "KvnProperties.CapturePath";

    // Each run chooses another folder. The list is full with 17: then the newest makes room.
    for (int run = 0; run < 20; ++run) {
        const std::string chosen = "/scans/" + std::to_string(run);
        kvn_env_cfg_set_str(use.cfg_id, chosen.c_str());
        // The reference keeps the combo valid through gtk_widget_destroy; the unref then gives it
        // up.
        GtkWidget *combo = GTK_WIDGET(g_object_ref_sink(clv_path_combo_new(use)));
        EXPECT_EQ(clv_path_combo_get_path(combo), chosen);
        gtk_widget_destroy(combo);
        g_object_unref(combo);
    }
    EXPECT_EQ(kvn_env_cfg_get_str(use.cfg_id, ""), "/scans/19") << "showing it changes nothing";
    const auto history = kvn_cfg_read((folder / "paths.cfg").c_str());
    ASSERT_TRUE(history);
    // Runs 0 to 16 fill the 17 places. Runs 17, 18 and 19 each push another folder out, but not
    // the first: path00 is still /scans/0.
    EXPECT_EQ(kvn_cfg_group_count(history->root, ""), 17u);
    EXPECT_EQ(kvn_cfg_id_get_str(history->root, "path00.path", ""), "/scans/0");

    // Of all users of an older program, only what this one could use.
    std::filesystem::create_directory(folder / "all");
    folder.file("all/old.cfg",
                "version=1\npath00 { string path \"/home/somebody/private\" }\npath01 { string path \"" +
                    folder.path() + "\" }\n");
    // The user has no old.cfg yet, so the list comes from the one in the folder of all users. Its
    // second path exists and is taken over; the first is left behind.
    use.file = "old.cfg";
    gtk_widget_destroy(GTK_WIDGET(g_object_ref_sink(clv_path_combo_new(use))));
    EXPECT_THAT(read_text(folder / "old.cfg"), testing::AllOf(testing::HasSubstr(folder.path()),
                                                              testing::Not(testing::HasSubstr("private"))));
}
