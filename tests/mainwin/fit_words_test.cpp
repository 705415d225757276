/*
 * Packs three buttons, too wide together for the window, into the widget under test and checks
 * that they shrink to fit and grow again when there is room.
 */
#include "mainwin/fit_words.h"

#include "../dialog/user.h"

#include <gtest/gtest.h>

// A translation may be a third longer than the window.
TEST(fit_words, the_last_button_stays_in_the_window)
{
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const place = fit_words_new(),
                     *const bar = gtk_hbox_new(FALSE, 0);
    std::vector<GtkWidget *> buttons;
    for (const char *const word : {"Scan", "Bring the page back", "Finalize and go on"}) {
        buttons.push_back(gtk_button_new_with_label(word));
        gtk_box_pack_start(GTK_BOX(bar), buttons.back(), FALSE, FALSE, 0);
    }
    gtk_container_add(GTK_CONTAINER(place), bar);
    gtk_container_add(GTK_CONTAINER(window), place);
    gtk_window_set_default_size(GTK_WINDOW(window), 220, 50);
    gtk_widget_show_all(window);
    // The right edge of the last button: at x 150 and 60 wide it gives 210, which fits into 220.
    // Sizes are given out in the main loop, so both checks wait.
    const auto end = [&] {
        GtkAllocation last;
        gtk_widget_get_allocation(buttons.back(), &last);
        return last.x + last.width;
    };
    EXPECT_TRUE(wait_until([&] { return end() <= 220; })) << end();
    gtk_window_resize(GTK_WINDOW(window), 600, 50);
    EXPECT_TRUE(wait_until([&] { return end() > 250; })) << "there is room again";
    gtk_widget_destroy(window);
}
