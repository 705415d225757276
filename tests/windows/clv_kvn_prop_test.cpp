/*
 * Leaves the properties dialog by Cancel and by Ok and records which signals reach a listening
 * window, so that both the stored value and the order of the announcements can be checked.
 */
#include "windows/clv_kvn_prop.h"

#include "dialog/clv_dialog.h"
#include "dialog/settings.h"
#include "dialog/user.h"
#include "script/signal_command.h"

#include <gtest/gtest.h>

TEST(clv_kvn_prop, ok_stores_and_tells_every_window)
{
    const settings program;
    std::string heard;
    std::vector<signal_command> commands;
    for (const char *signal : {"signal-kvn-properties-changed", "signal-finalize-properties-changed",
                               "signal-kvn-load-user-view", "signal-workspace-load"})
        commands.emplace_back(signal, [&heard, signal] { heard += std::string(signal) + " "; });
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    kvn_script_signal_listen(window, std::move(commands));
    const auto run = [](const char *button, bool check) {
        const user presses([&](GtkWidget *dialog) {
            // Toggles the first check box of the dialog, which Ok then stores as
            // display_direction.
            if (check)
                gtk_button_clicked(GTK_BUTTON(
                    find_widget(dialog, [](GtkWidget *one) { return bool(GTK_IS_CHECK_BUTTON(one)); })));
            gtk_button_clicked(GTK_BUTTON(find_button(dialog, button)));
        });
        return clv_dialog_run_with_toplevel(clv_kvn_prop_new(), nullptr, true);
    };
    EXPECT_EQ(run("Cancel", false), 1);
    EXPECT_EQ(heard, "");
    EXPECT_EQ(run("Ok", true), 0);
    EXPECT_EQ(KVN_ENV.display_direction, 1);
    // Only the end is compared, so signals heard before these four do no harm, but the four must
    // come last and in this order.
    EXPECT_TRUE(heard.ends_with("signal-kvn-properties-changed signal-finalize-properties-changed "
                                "signal-kvn-load-user-view signal-workspace-load "))
        << heard;
    gtk_widget_destroy(window);
}
