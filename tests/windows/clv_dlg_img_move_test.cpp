/*
 * Works the dialog that collects images and moves them behind a chosen one, with image_manager as
 * its partner, and judges the result by the order of the images. It is driven by keys, by its
 * buttons, and by being closed in the middle of a move.
 */
#include "windows/clv_dlg_img_move.h"

#include "dialog/user.h"
#include "script-widgets/image_manager.h"

#include <gtest/gtest.h>

TEST(clv_dlg_img_move, works_by_keys_and_does_not_drop_what_was_collected)
{
    image_manager job{{{1, "a"}, {2, "b"}, {3, "c"}, {4, "d"}}};
    GtkWidget *dialog = clv_dlg_img_move_new();
    // GObject sets the pointer to null once the dialog is gone, so testing the pointer further
    // down tells whether Escape has closed it.
    g_object_add_weak_pointer(G_OBJECT(dialog), reinterpret_cast<gpointer *>(&dialog));
    gtk_widget_show(dialog);
    for (const char *next : {"b", "c"}) { // Return adds the image, and goes on
        press(dialog, GDK_KEY_Return);
        ASSERT_TRUE(wait_until([&] { return job.shown() == next; }));
    }
    // By now a and b are collected. With d as the destination they land behind it, which gives c d
    // a b.
    press(dialog, GDK_KEY_Right, GDK_MOD1_MASK);
    press(dialog, GDK_KEY_d, GDK_MOD1_MASK);
    ASSERT_TRUE(wait_until([&] { return find_label(dialog, "d") != nullptr; }));
    {
        // Escape with images collected raises a question, and Escape there means to stay.
        user keeps([](GtkWidget *question) { press(question, GDK_KEY_Escape); });
        press(dialog, GDK_KEY_Escape);
        ASSERT_TRUE(dialog);
    }
    press(dialog, GDK_KEY_m, GDK_MOD1_MASK);
    EXPECT_TRUE(wait_until([&] { return job.order() == "c d a b"; }));
    press(dialog, GDK_KEY_Escape); // nothing is left to lose
    EXPECT_FALSE(dialog);
}

TEST(clv_dlg_img_move, close_ends_the_run)
{
    user closes([](GtkWidget *dialog) { gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Close"))); });
    EXPECT_EQ(clv_dialog_run_with_toplevel(clv_dlg_img_move_new(), nullptr, true), 2);
}

TEST(clv_dlg_img_move, may_go_while_the_images_move)
{
    image_manager job{{{1, "a"}, {2, "b"}}};
    GtkWidget *dialog = clv_dlg_img_move_new();
    gtk_widget_show(dialog);
    gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Add")));
    gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Select destination")));
    job.closes = dialog; // the program ends while it asks where to put them
    gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Move")));
    // The move is completed although its dialog was closed on the way: a lands behind b.
    EXPECT_EQ(job.order(), "b a");
}
