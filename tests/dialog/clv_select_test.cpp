/*
 * Works the selection dialog from inside: the user handler clicks while clv_dialog_run blocks, so
 * its checks are made before that call returns. The path and the signal are set first, since the
 * copied message is built from them. Activating a row ends the run.
 */
#include "dialog/clv_select.h"

#include "temp_folder.h"
#include "user.h"

#include <gtest/gtest.h>

TEST(clv_select, makes_a_hotkey_line_of_the_entry_selected)
{
    const temp_folder folder;
    std::filesystem::create_directories(folder / "My view");
    GtkWidget *dialog = clv_select_new();
    clv_select_set_path(dialog, nullptr, folder.path().c_str(), nullptr, nullptr);
    clv_select_set_signal(dialog, "signal-kvn-select-user-view");
    const user selects([&](GtkWidget *window) {
        GtkWidget *generate = find_button(window, "Generate Hotkey");
        EXPECT_FALSE(gtk_widget_get_sensitive(generate));
        EXPECT_EQ(clv_select_get_signal_msg(window), "");
        EXPECT_FALSE(gtk_widget_get_visible(find_button(window, "Execute")));

        GtkWidget *list = find_widget(window, [](GtkWidget *one) { return GTK_IS_TREE_VIEW(one); });
        GtkTreePath *first = gtk_tree_path_new_first();
        gtk_tree_selection_select_path(gtk_tree_view_get_selection(GTK_TREE_VIEW(list)), first);
        gtk_button_clicked(GTK_BUTTON(generate));
        g_autofree char *copied =
            gtk_clipboard_wait_for_text(gtk_widget_get_clipboard(window, GDK_SELECTION_CLIPBOARD));
        // The message is a list of key=value pairs, so the space in "My view" is escaped to %20.
        EXPECT_STREQ(copied, "signal \"signal-kvn-select-user-view\" \"name=My%20view&location=user\";");
        EXPECT_EQ(clv_select_get_file(window), folder / "My view");
        // The row is activated last, because that ends the run with SELECT_EXECUTE.
        gtk_tree_view_row_activated(GTK_TREE_VIEW(list), first,
                                    gtk_tree_view_get_column(GTK_TREE_VIEW(list), 0));
        gtk_tree_path_free(first);
    });
    EXPECT_EQ(clv_dialog_run(dialog), SELECT_EXECUTE);
    gtk_widget_destroy(dialog);
}
