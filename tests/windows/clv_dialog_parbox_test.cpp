/*
 * Feeds the settings dialog with strings and keys and reads the values back. A definition creates
 * the settings, and message strings then replace their values. The dialog gives its values in two
 * forms, one with colons and plus signs for comparing and a message that it can read again. Where
 * the order of changes matters, the single value is read from the box inside the dialog.
 */
#include "windows/clv_dialog_parbox.h"

#include "dialog/user.h"
#include "settings/clv_parbox.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

namespace
{

// Two settings with their start values, Untitled and 1. The weeks used below (3, 5 and 7) stay
// within 1 to 10.
constexpr char SETTINGS[] = "title: Untitled [string]\nweeks: 1 [range] 1 10\n";

GtkWidget *box_of(GtkWidget *dialog)
{
    return find_widget(dialog, [](GtkWidget *one) { return bool(CLV_IS_PARBOX(one)); });
}

} // namespace

TEST(clv_dialog_parbox, takes_and_gives_both_forms)
{
    GtkWidget *dialog = clv_dialog_parbox_new();
    EXPECT_EQ(clv_dialog_parbox_get_msg_str(dialog), "") << "an empty box";
    clv_dialog_parbox_set(dialog, SETTINGS, nullptr, nullptr, nullptr);
    // The title contains &, : and +, which also separate names and values in the two forms, so
    // only proper quoting brings it back whole.
    clv_dialog_parbox_set_msg_par_str(dialog, "title=\"Salt & Co: a+b\"&weeks=3");
    EXPECT_EQ(clv_parbox_get_par(box_of(dialog), "title"), "Salt & Co: a+b");
    const std::string values = clv_dialog_parbox_get_par_str(dialog),
                      message = clv_dialog_parbox_get_msg_str(dialog);

    // Other values go in first. If the message were ignored, x and 1 would remain and the
    // comparison would fail.
    clv_dialog_parbox_set_msg_par_str(dialog, "title=x&weeks=1");
    clv_dialog_parbox_set_msg_par_str(dialog, message.c_str());
    EXPECT_EQ(clv_dialog_parbox_get_par_str(dialog), values) << "what it gave reads back the same";
    gtk_widget_destroy(dialog);
}

TEST(clv_dialog_parbox, default_undo_and_redo)
{
    GtkWidget *dialog = clv_dialog_parbox_new();
    clv_dialog_parbox_set(dialog, SETTINGS, nullptr, nullptr, nullptr);
    clv_dialog_parbox_set_msg_par_str(dialog, "weeks=3");
    GtkWidget *button = find_button(dialog, "Default");
    EXPECT_FALSE(gtk_widget_get_visible(button)) << "there are no defaults";
    clv_dialog_parbox_set_msg_def_str(dialog, "weeks=5");

    const auto weeks = [dialog] { return clv_parbox_get_par(box_of(dialog), "weeks"); };
    // These steps run while the dialog does, further below. The weeks go 3, 5 by Default, 3 by
    // undo, still 3 as nothing is earlier, 5 by redo, 7 by the program and 5 by undo.
    user acts([&](GtkWidget *window) {
        EXPECT_TRUE(gtk_widget_get_visible(button));
        gtk_button_clicked(GTK_BUTTON(button));
        EXPECT_EQ(weeks(), "5");
        press(window, GDK_KEY_z, GDK_CONTROL_MASK);
        EXPECT_EQ(weeks(), "3");
        press(window, GDK_KEY_z, GDK_CONTROL_MASK);
        EXPECT_EQ(weeks(), "3") << "what it opened with stays";
        press(window, GDK_KEY_y, GDK_CONTROL_MASK);
        EXPECT_EQ(weeks(), "5");
        clv_dialog_parbox_set_msg_par_str(window, "weeks=7");
        press(window, GDK_KEY_z, GDK_CONTROL_MASK);
        EXPECT_EQ(weeks(), "5") << "what a program sets meanwhile can be undone";
        GtkWidget *title = gtk_window_get_focus(GTK_WINDOW(window)); // of the first setting
        gtk_entry_set_text(GTK_ENTRY(title), "Untitled!");
        press(window, GDK_KEY_z, GDK_CONTROL_MASK);
        // Undo puts back Untitled, which has 8 letters, so position 8 is its end; a cursor left at
        // 0 would put further typing in front.
        EXPECT_EQ(gtk_editable_get_position(GTK_EDITABLE(title)), 8) << "typing goes on at the end";
        gtk_button_clicked(GTK_BUTTON(find_button(window, "Ok")));
    });
    // Ok ends the run with 0 but leaves the dialog alive, so its values can still be read and the
    // test has to destroy it.
    EXPECT_EQ(clv_dialog_run_with_toplevel(dialog, nullptr, false), 0);
    EXPECT_EQ(clv_dialog_parbox_get_par_str(dialog), "title:Untitled+weeks:5");
    gtk_widget_destroy(dialog);
}

TEST(clv_dialog_parbox, reads_files_and_tells_which_is_missing)
{
    const temp_folder folder;
    GtkWidget *dialog = clv_dialog_parbox_new();
    const std::string definition = folder.file("settings", SETTINGS), missing = folder / "layout";
    clv_dialog_parbox_set_files(dialog, definition.c_str(), missing.c_str(), nullptr, nullptr);
    // A layout that cannot be read does not keep the definition from being used; its start values
    // are there.
    EXPECT_EQ(clv_dialog_parbox_get_par_str(dialog), "title:Untitled+weeks:1");
    EXPECT_TRUE(find_label(dialog, (missing + " cannot be read").c_str()));
    gtk_widget_destroy(dialog);
}
