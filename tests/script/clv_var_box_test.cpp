#include "script/clv_var_box.h"

#include "config/global_prop.h"
#include "dialog/settings.h"
#include "dialog/user.h"
#include "script/script_signal.h"

#include <gtest/gtest.h>

namespace
{

GtkWidget *arrow(GtkWidget *window)
{
    return find_widget(window, [](GtkWidget *one) { return GTK_IS_BUTTON(one); });
}

} // namespace

TEST(clv_var_box, remembers_for_each_workspace_what_is_open)
{
    const settings program;
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *box = clv_var_hbox_new(),
              *content = gtk_label_new("content");
    clv_var_box_set_cfg_name(box, "SideBar");
    clv_var_box_pack_start(box, content, false, false, 0);
    gtk_container_add(GTK_CONTAINER(window), box);
    const auto is_open = [&] { return gtk_widget_get_mapped(content) != FALSE; };

    gtk_widget_show_all(window);
    EXPECT_FALSE(is_open());
    EXPECT_STREQ(gtk_button_get_label(GTK_BUTTON(arrow(window))), ">");
    gtk_button_clicked(GTK_BUTTON(arrow(window)));
    EXPECT_TRUE(is_open());
    EXPECT_STREQ(gtk_button_get_label(GTK_BUTTON(arrow(window))), "<");
    kvn_script_signal_send("signal-workspace-save");

    global_set_workspace("02");
    kvn_script_signal_send("signal-workspace-load");
    EXPECT_FALSE(is_open());
    gtk_widget_show_all(window);
    EXPECT_FALSE(is_open()) << "showing the window again does not open it";

    KVN_ENV->save_workspace_immediately = 1;
    gtk_button_clicked(GTK_BUTTON(arrow(window)));
    EXPECT_EQ(kvn_env_cfg_get_int("workspace-02.SideBarClose", -1), 0);
    EXPECT_EQ(kvn_env_cfg_get_int("workspace-01.SideBarClose", -1), 0);

    clv_var_box_set_hide(box, true);
    kvn_script_signal_send("signal-kvn-properties-changed");
    EXPECT_FALSE(gtk_widget_get_visible(box));
    gtk_widget_destroy(window);
    kvn_script_signal_send("signal-workspace-load"); // nobody hears it any more
}
