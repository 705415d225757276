/*
 * Checks that a number in an entry and a set of named check buttons, one bit each, follow one
 * another. Typing sets the buttons, toggling a button changes its bit in the number, and "Refresh"
 * rebuilds the number from the buttons alone.
 */
#include "clv_wise_edit.h"

#include "dialog/user.h"

#include <gtest/gtest.h>

TEST(clv_wise_edit, shows_and_makes_the_number)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_container_add(GTK_CONTAINER(window), clv_wise_edit_new());
    gtk_widget_show_all(window);
    GtkEntry *entry = GTK_ENTRY(find_widget(window, [](GtkWidget *one) { return GTK_IS_ENTRY(one); }));
    const auto check = [&](const char *name) { return GTK_TOGGLE_BUTTON(find_button(window, name)); };
    GtkToggleButton *path = check("INDEX_FOR_IMAGE_PATH"), *job_name = check("INDEX_FOR_JOB_NAME");

    gtk_toggle_button_set_active(job_name, TRUE);
    EXPECT_STREQ(gtk_entry_get_text(entry), "8388608");
    // 1073741825 is 2^30 + 1: bit 0 is the image path, bit 30 has no button. Adding the job name,
    // 2^23 = 8388608, gives 1082130433, and "Refresh" then drops bit 30, leaving 8388609.
    gtk_entry_set_text(entry, "1073741825"); // one bit has no name
    EXPECT_TRUE(gtk_toggle_button_get_active(path));
    EXPECT_FALSE(gtk_toggle_button_get_active(job_name));
    gtk_toggle_button_set_active(job_name, TRUE);
    EXPECT_STREQ(gtk_entry_get_text(entry), "1082130433") << "what was typed stays";
    gtk_button_clicked(GTK_BUTTON(find_button(window, "Refresh")));
    EXPECT_STREQ(gtk_entry_get_text(entry), "8388609") << "what the check buttons show";
    gtk_entry_set_text(entry, "none");
    EXPECT_FALSE(gtk_toggle_button_get_active(path));
    gtk_button_clicked(GTK_BUTTON(find_button(window, "Refresh")));
    EXPECT_STREQ(gtk_entry_get_text(entry), "");
    gtk_widget_destroy(window);
}
