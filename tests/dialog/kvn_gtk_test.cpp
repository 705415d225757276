
/*
 * Checks two GTK behaviours on real widgets: the default settings report button images as switched
 * on, and Ctrl+Page Down moves a notebook on by one page while the focus is in a widget inside a
 * page.
 */
#include "user.h"

#include <gtest/gtest.h>

TEST(kvn_gtk, buttons_show_their_images)
{
    gboolean images = FALSE;
    g_object_get(gtk_settings_get_default(), "gtk-button-images", &images, nullptr);
    EXPECT_TRUE(images);
}

TEST(kvn_gtk, ctrl_page_down_turns_the_pages_of_a_notebook_also_from_a_table)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *book = gtk_notebook_new();
    for (GtkWidget *content : {gtk_tree_view_new(), gtk_text_view_new(), gtk_entry_new()}) {
        GtkWidget *page = gtk_scrolled_window_new(nullptr, nullptr);
        gtk_scrolled_window_add_with_viewport(GTK_SCROLLED_WINDOW(page), content);
        gtk_notebook_append_page(GTK_NOTEBOOK(book), page, nullptr);
    }
    gtk_container_add(GTK_CONTAINER(window), book);
    gtk_widget_show_all(window);
    // Of the three pages the last is left out, as it has no next page to turn to; the focus starts
    // in the table, then in the text view.
    for (int page = 0; page < 2; ++page) {
        gtk_notebook_set_current_page(GTK_NOTEBOOK(book), page);
        GtkWidget *viewport = gtk_bin_get_child(GTK_BIN(gtk_notebook_get_nth_page(GTK_NOTEBOOK(book), page)));
        gtk_widget_grab_focus(gtk_bin_get_child(GTK_BIN(viewport)));
        press(window, GDK_KEY_Page_Down, GDK_CONTROL_MASK);
        EXPECT_EQ(gtk_notebook_get_current_page(GTK_NOTEBOOK(book)), page + 1);
    }
    gtk_widget_destroy(window);
}
