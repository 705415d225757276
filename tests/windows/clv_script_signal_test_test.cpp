/*
 * Presses the state toggles of a dialog and checks that the chosen script state decides whether
 * the button of a signal can be used.
 */
#include "windows/clv_script_signal_test.h"

#include "dialog/user.h"
#include "script/script_signal.h"
#include "script/script_state.h"

#include <gtest/gtest.h>

TEST(script_signal_test, sends_what_the_state_allows)
{
    bool sent = false;
    kvn_script_signal_add(nullptr, &sent, nullptr, "signal-kvn-lua-load", [&sent](const auto &) {
        sent = true;
        return 0;
    });
    GtkWidget *dialog = clv_script_signal_test_new();
    gtk_widget_show(dialog);
    GtkWidget *load = find_button(dialog, "signal-kvn-lua-load");
    ASSERT_TRUE(load);
    // The state is read straight after the toggle without running the main loop, so the toggle has
    // to set it at once.
    const auto choose = [dialog](const char *state) {
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(find_button(dialog, state)), TRUE);
        return kvn_script_signal_get_current_state();
    };
    EXPECT_EQ(choose("Scan active"), STATE_SCAN_ACTIVE);
    EXPECT_FALSE(gtk_widget_is_sensitive(load));
    EXPECT_EQ(choose("Scan ready"), STATE_SCAN_READY);
    EXPECT_TRUE(gtk_widget_is_sensitive(load));
    gtk_button_clicked(GTK_BUTTON(load));
    EXPECT_TRUE(sent);
    gtk_widget_destroy(dialog);
    // The handler holds a reference to sent and must be gone before it.
    kvn_script_signal_rem_obj(&sent);
}
