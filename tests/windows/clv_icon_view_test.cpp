/*
 * Gives the focus to an entry far down in the icon table and checks that the table scrolls until
 * the whole entry is visible.
 */
#include "windows/clv_icon_view.h"

#include "dialog/user.h"

#include <gtest/gtest.h>

TEST(clv_icon_view, a_name_that_gets_the_focus_is_in_sight)
{
    GtkWidget *dialog = clv_icon_view_new();
    gtk_widget_show(dialog);
    const auto find_name = [dialog](const char *name) {
        return find_widget(dialog, [name](GtkWidget *one) {
            return GTK_IS_ENTRY(one) && !strcmp(gtk_entry_get_text(GTK_ENTRY(one)), name);
        });
    };
    gtk_button_clicked(GTK_BUTTON(find_button(dialog, "64x64"))); // the table is another one now
    GtkWidget *last = find_name("ICON_close"), *view = gtk_widget_get_ancestor(last, GTK_TYPE_VIEWPORT);
    // Converts the entry's corner into coordinates of the viewport and compares all four edges, so
    // an entry cut off at one side does not count.
    const auto is_in_sight = [&] {
        int x = 0, y = 0;
        return gtk_widget_translate_coordinates(last, view, 0, 0, &x, &y) && x >= 0 && y >= 0 &&
               x + last->allocation.width <= view->allocation.width &&
               y + last->allocation.height <= view->allocation.height;
    };
    // A new entry has no real size before the layout has run, and its position would mean nothing.
    wait_until([&] { return last->allocation.height >= 64; });
    // It must be out of sight first, or the focus would prove nothing.
    EXPECT_FALSE(is_in_sight());
    gtk_widget_grab_focus(last);
    EXPECT_TRUE(wait_until(is_in_sight));
    gtk_widget_destroy(dialog);
}
