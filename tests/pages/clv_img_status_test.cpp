#include "pages/clv_img_status.h"

#include "../dialog/user.h"

#include <gtest/gtest.h>

TEST(clv_img_status, only_edits_count_and_each_until_its_value_is_set)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *footer = clv_img_status_new();
    gtk_container_add(GTK_CONTAINER(window), footer);
    gtk_widget_show_all(window);
    int told = 0;
    on_signal(footer, "user-name-changed", [&told] { ++told; });
    const std::vector<GtkWidget *> entries = find_all(window, GTK_TYPE_ENTRY);
    ASSERT_EQ(entries.size(), 2u);

    clv_img_status_set_user_name(footer, "Register");
    clv_img_status_set_masking_name(footer, "left");
    clv_img_status_set_mark(footer, true);
    EXPECT_EQ(told, 0);
    EXPECT_EQ(clv_img_status_get_changed_mask(footer), 0u);

    gtk_entry_set_text(GTK_ENTRY(entries[0]), "Letters");
    gtk_editable_set_position(GTK_EDITABLE(entries[0]), 3);
    EXPECT_EQ(told, 1);
    clv_img_status_set_masking_name(footer, "right");
    EXPECT_EQ(clv_img_status_get_changed_mask(footer), unsigned{IMG_STATUS_USER_NAME});
    clv_img_status_set_user_name(footer, "Letters"); // stored, and shown again
    EXPECT_EQ(clv_img_status_get_changed_mask(footer), 0u);
    EXPECT_EQ(gtk_editable_get_position(GTK_EDITABLE(entries[0])), 3) << "who types goes on";
    clv_img_status_set_user_name(footer, "M\xfcller"); // as an old server names its pictures
    EXPECT_EQ(clv_img_status_get_user_name(footer), "M\xfcller") << "only looked at";
    gtk_widget_destroy(window);
}

TEST(clv_img_status, shift_marks_a_run_of_pages)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *footer = clv_img_status_new();
    gtk_container_add(GTK_CONTAINER(window), footer);
    gtk_widget_show_all(window);
    GtkWidget *mark = find_all(window, GTK_TYPE_BUTTON).at(0);
    const struct {
        int keys;
        unsigned changed;
    } CASES[] = {{0, IMG_STATUS_MARK},
                 {GDK_SHIFT_MASK, IMG_STATUS_MARK | IMG_STATUS_MARK_RUN},
                 {GDK_SHIFT_MASK | GDK_CONTROL_MASK, IMG_STATUS_MARK}};
    for (const auto &row : CASES) {
        GdkEvent *press = gdk_event_new(GDK_BUTTON_PRESS);
        press->button.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(mark)));
        press->button.state = static_cast<guint>(row.keys);
        gtk_widget_event(mark, press);
        gdk_event_free(press);
        gtk_button_clicked(GTK_BUTTON(mark));
        EXPECT_EQ(clv_img_status_get_changed_mask(footer), row.changed);
        EXPECT_EQ(clv_img_status_get_changed_mask(footer), unsigned{IMG_STATUS_MARK}) << "once";
    }
    EXPECT_TRUE(clv_img_status_get_mark(footer));
    gtk_widget_destroy(window);
}
