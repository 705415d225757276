/*
 * Changes a copy of a signal list, first through the read and write functions and then through the
 * editor widget. The widget part depends on the first: the row count is compared with the list
 * read back, and both saves go to the same temporary file. One save is checked by its backup, the
 * other by a text still in its cell editor.
 */
#include "clv_signal_edit.h"

#include "dialog/user.h"
#include "hotkeys/signal_description.h"
#include "platform/data_path.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

TEST(clv_signal_edit, saves_what_it_changes_and_keeps_the_rest)
{
    const temp_folder folder;
    const std::string file = folder.file("a.kvn-signals", read_text(data_path("scripte/kvn.kvn-signals")));
    auto before = signal_descriptions_read(file.c_str());
    ASSERT_TRUE(before);
    signal_description &changed = before->front();
    // XOR makes the flag differ from the file whichever way it was set there.
    changed.flags ^= SIGNAL_FOR_USERS;
    changed.button_text = "Test \"it\"";
    ASSERT_EQ(signal_descriptions_write(*before, file.c_str()), 0);
    const auto after = signal_descriptions_read(file.c_str());
    ASSERT_TRUE(after);
    ASSERT_EQ(after->size(), before->size());
    EXPECT_EQ(after->front().flags, changed.flags);
    EXPECT_EQ(signal_button_text(after->front()), "Test \"it\"");
    EXPECT_EQ(after->front().since_version, changed.since_version);

    GtkWidget *editor = clv_signal_edit_new();
    // Takes over the floating reference, so the editor outlives its window and is freed by the
    // unref at the end.
    g_object_ref_sink(editor);
    EXPECT_TRUE(clv_signal_edit_set_list(editor, file.c_str()));
    // A list that fails to load leaves the former rows and the file name in place, as the row
    // count and the backup show.
    EXPECT_FALSE(clv_signal_edit_set_list(editor, folder.file("broken", "}{").c_str()));
    GtkWidget *const table = find_widget(editor, [](GtkWidget *one) { return GTK_IS_TREE_VIEW(one); });
    EXPECT_EQ(gtk_tree_model_iter_n_children(gtk_tree_view_get_model(GTK_TREE_VIEW(table)), nullptr),
              static_cast<int>(after->size()));
    const std::string saved = read_text(file);
    gtk_button_clicked(GTK_BUTTON(find_button(editor, "Save list")));
    EXPECT_EQ(read_text(file + ".bak"), saved);

    // A text that is being typed is saved, too.
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_container_add(GTK_CONTAINER(window), editor);
    EXPECT_TRUE(clv_signal_edit_set_list(editor, file.c_str()));
    gtk_widget_show_all(window);
    GtkTreePath *const first = gtk_tree_path_new_first();
    // TRUE opens the cell for editing, which creates the entry searched for below.
    gtk_tree_view_set_cursor(GTK_TREE_VIEW(table), first, gtk_tree_view_get_column(GTK_TREE_VIEW(table), 3),
                             TRUE);
    gtk_tree_path_free(first);
    GtkWidget *const entry = find_widget(table, [](GtkWidget *one) { return GTK_IS_ENTRY(one); });
    ASSERT_TRUE(entry);
    gtk_entry_set_text(GTK_ENTRY(entry), "Typed");
    GdkEvent *const leaves = gdk_event_new(GDK_FOCUS_CHANGE);
    // gdk_event_free drops a reference to the window, so the event needs one of its own. The
    // zeroed "in" field makes this a focus-out.
    leaves->focus_change.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(entry)));
    gtk_widget_event(entry, leaves);
    gdk_event_free(leaves);
    gtk_button_clicked(GTK_BUTTON(find_button(editor, "Save list")));
    EXPECT_NE(read_text(file).find("\"Typed\""), std::string::npos);
    gtk_widget_destroy(window);
    g_object_unref(editor);
}
