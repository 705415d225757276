/*
 * Runs two list dialogs against a simulated user and checks which widgets they show and what a
 * pressed button yields, a result code or a script signal. Where a window is answered from a
 * callback, the user object is set up before the step that opens it.
 */
#include "windows/clv_list_path.h"

#include "dialog/user.h"
#include "foundation/clv_file.h"
#include "script/script_signal.h"

#include <gtest/gtest.h>

TEST(clv_list_path_file, offers_the_wanted_buttons)
{
    // Each policy is one bit and result is the code the dialog must return for its button, so
    // Merge with 0x4 must give 12.
    const struct {
        const char *label;
        int policy, result;
    } cases[] = {
        {"Delete", 0x1, 5}, {"Overwrite", 0x2, 8}, {"Merge", 0x4, 12},
        {"Edit", 0x8, 9},   {"Cancel", 0x10, 6},   {"Close", 0x20, 17},
    };
    for (const auto &row : cases) {
        GtkWidget *dialog = clv_list_path_file_new();
        clv_list_path_file_set_list(dialog, {"/archive/a", "/archive/a/much/longer"});
        clv_list_path_file_set_policy(dialog, row.policy);
        // A later policy of 0 must not take back the button chosen before it: after 0x4 and then
        // 0, Merge is still expected.
        clv_list_path_file_set_policy(dialog, 0);
        gtk_window_set_modal(GTK_WINDOW(dialog), TRUE);
        const user presses([&](GtkWidget *window) {
            gtk_widget_show_all(window); // as callers do
            // Rows are compared by address, so just the current row's button may be visible, even
            // after gtk_widget_show_all.
            for (const auto &other : cases)
                EXPECT_EQ(gtk_widget_get_visible(find_button(window, other.label)), &row == &other);
            gtk_button_clicked(GTK_BUTTON(find_button(window, row.label)));
        });
        EXPECT_EQ(clv_dialog_run_with_toplevel(dialog, nullptr, true), row.result);
    }
}

TEST(clv_list_perm, sends_the_signal_of_an_entry)
{
    std::string heard;
    kvn_script_signal_add(nullptr, &heard, nullptr, "signal-test-goto", [&](const script_signal_call &call) {
        heard = call.message;
        return 0;
    });
    GtkWidget *dialog = clv_list_perm_new();
    clv_list_perm_set_list(dialog,
                           {{"/no/such/page.tif", 0, CLV_READ, {"Goto", "signal-test-goto", "pos=7"}},
                            {"/tmp", DIR_CHECK_EXISTS, CLV_READ | CLV_WRITE}},
                           false);
    gtk_widget_show(dialog);
    EXPECT_TRUE(find_label(dialog, "Missing"));
    EXPECT_TRUE(find_label(dialog, "Present"));
    gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Goto")));
    EXPECT_EQ(heard, "pos=7");
    const user reads([](GtkWidget *message) {
        EXPECT_TRUE(find_label(message, "ERROR: path does not exist.\n/no/such"));
        press(message, GDK_KEY_Return);
    });
    gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Browse")));
    gtk_widget_destroy(dialog);
    // The handler writes to heard by reference, so it is removed before that string goes out of
    // scope.
    kvn_script_signal_rem_obj(&heard);
}
