/*
 * Puts the control widget with its three bars into a real window and checks which buttons exist,
 * which are shown and what they send. Buttons are looked up by the signal bound to them, and the
 * signals are caught by listeners on the window. Since a change of application can bring other
 * buttons, each step looks its button up again instead of keeping a pointer.
 */
#include "control-bars/clv_ctrl.h"

#include "dialog/settings.h"
#include "dialog/user.h"
#include "script-widgets/scr_binding.h"
#include "script/script_module.h"
#include "script/signal_command.h"

#include <gtest/gtest.h>

namespace
{

// A window with all three bars.
struct clv_ctrl : testing::Test {
    clv_ctrl()
    {
        gtk_container_add(GTK_CONTAINER(window), ctrl);
        gtk_widget_show_all(window);
        for (int bar : {CTRL_SCAN, CTRL_IMG, CTRL_KVN})
            clv_ctrl_set_ctrl_visible(ctrl, bar, true);
    }
    ~clv_ctrl() override { gtk_widget_destroy(window); }
    // Finds a button whether it is shown or not, so a result that is not null proves only that it
    // exists.
    GtkWidget *button(const std::string &signal)
    {
        return find_widget(ctrl, [&](GtkWidget *one) {
            return GTK_IS_BUTTON(one) && scr_binding_get(one).signal == signal;
        });
    }
    // Reads the button's own flag, not that of the bar around it. The button has to exist.
    bool shows(const char *signal) { return gtk_widget_get_visible(button(signal)); }

    // Members are set up in this order, so the settings are there before the first widget is made,
    // and they outlast the window, which the destructor's body destroys.
    const settings program;
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *ctrl = clv_ctrl_new();
};

} // namespace

TEST_F(clv_ctrl, bits_show_the_buttons_of_their_bar)
{
    EXPECT_TRUE(shows("signal-img-mng-save"));
    clv_ctrl_set_flags(ctrl, CTRL_IMG, false, IMG_CTRL_SAVE);
    EXPECT_FALSE(shows("signal-img-mng-save"));
    // The same bit given for 4 must not touch the image bar. The button returns once the bit is
    // set for CTRL_IMG.
    clv_ctrl_set_flags(ctrl, 4, true, IMG_CTRL_SAVE);
    EXPECT_FALSE(shows("signal-img-mng-save"));
    clv_ctrl_set_flags(ctrl, CTRL_IMG, true, IMG_CTRL_SAVE);
    EXPECT_TRUE(shows("signal-img-mng-save"));
    EXPECT_FALSE(shows("signal-hotkey-edit"));
    // This shows children recursively and would bring a hidden button back if the widget did not
    // guard it.
    gtk_widget_show_all(window);
    EXPECT_FALSE(shows("signal-hotkey-edit"));
}

TEST_F(clv_ctrl, a_narrow_window_has_the_rest_in_a_menu)
{
    int helped = 0;
    kvn_script_signal_listen(window, {{"signal-kvn-help", [&] { ++helped; }}});
    // A window cannot get smaller than its minimum, so 1 by 1 asks for the narrowest one. The loop
    // then lets the new layout happen.
    gtk_window_resize(GTK_WINDOW(window), 1, 1);
    while (g_main_context_iteration(nullptr, FALSE)) {
    }
    GtkWidget *const help = button("signal-kvn-help");
    // A toolbar clears this flag on items it has no room for. The item is the button's parent.
    EXPECT_FALSE(gtk_widget_get_child_visible(gtk_widget_get_parent(help)));
    GtkWidget *const entry =
        gtk_tool_item_retrieve_proxy_menu_item(GTK_TOOL_ITEM(gtk_widget_get_parent(help)));
    ASSERT_TRUE(entry);
    // The menu entry stands in for the button, so it has to send the same signal, and once.
    gtk_menu_item_activate(GTK_MENU_ITEM(entry));
    EXPECT_EQ(helped, 1);
}

TEST_F(clv_ctrl, buttons_send_the_signals_of_their_window)
{
    std::string heard;
    // Every listener appends its name, so heard shows the order as well as the number of signals.
    // The name is captured by value because the loop variable moves on.
    for (const char *signal : {"signal-kvn-single-scan", "signal-pad-single-scan", "signal-pad-exit"})
        kvn_script_signal_listen(window,
                                 {{signal, [&heard, signal] { heard += std::string(signal) + " "; }}});
    gtk_button_clicked(GTK_BUTTON(button("signal-kvn-single-scan")));
    clv_ctrl_set_app(ctrl, CTRL_APP_PAD);
    gtk_button_clicked(GTK_BUTTON(button("signal-pad-single-scan")));
    gtk_button_clicked(GTK_BUTTON(button("signal-pad-exit")));
    EXPECT_EQ(heard, "signal-kvn-single-scan signal-pad-single-scan signal-pad-exit ");
    EXPECT_TRUE(button("signal-kvn-settings"));
    clv_ctrl_set_app(ctrl, CTRL_APP_PAD_ALONE);
    EXPECT_TRUE(button("signal-pad-setup") && button("signal-pad-settings"));
}

TEST_F(clv_ctrl, both_sides_are_switched_where_the_scanner_can)
{
    // The button has no signal to be found by, so it is told by what is left: a toggle button that
    // is on the screen and is not the inner button of a combo box.
    const auto duplex = [this] {
        return find_widget(ctrl, [](GtkWidget *one) {
            return GTK_IS_TOGGLE_BUTTON(one) && scr_binding_get(one).signal.empty() &&
                   gtk_widget_is_drawable(one) && !gtk_widget_get_ancestor(one, GTK_TYPE_COMBO_BOX);
        });
    };
    EXPECT_FALSE(duplex());
    const auto par = drx_par_parse_mem("duplex: off [enum] off on\n", false, DRX_PAR_SCAN);
    script_module_set_drx_par(par, SLOT_MAIN);
    // Has the widget look at the parameters set just before; until then it has no such button.
    kvn_script_signal_send("signal-script-settings-init");
    ASSERT_TRUE(duplex());
    gtk_button_clicked(GTK_BUTTON(duplex()));
    // The click must reach the very parameters that were handed to the script module.
    EXPECT_EQ(drx_par_get_entry(*par, "duplex")->value, "on");
}
