#include "mainwin/clv_kvn_members.h"

#include "config/global_prop.h"
#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "config/user_talk.h"
#include "control-bars/clv_ctrl.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/gui_call.h"
#include "script/clv_script.h"
#include "script/clv_var_box.h"
#include "script/signal_call.h"

namespace
{

std::string view_file(const char *name) { return kvn_env_check_view_file("scripte", name); }

// Buttons lie flat in the bar, so that the one for scanning stands out. Themes know both by their names.
void lay_flat(GtkWidget *widget, gpointer scan)
{
    if (GTK_IS_BUTTON(widget) && widget != scan)
        gtk_button_set_relief(GTK_BUTTON(widget), GTK_RELIEF_NONE);
    else if (GTK_IS_CONTAINER(widget) && !GTK_IS_COMBO_BOX(widget))
        gtk_container_foreach(GTK_CONTAINER(widget), lay_flat, scan);
}

GtkWidget *scan_button(GtkWidget *toolbar) // null: the user's own view has none
{
    const kvn_script_ptr &script = clv_script_get_script(toolbar);
    return script ? kvn_script_search_widget_by_id(*script, "scan") : nullptr;
}

void dress_toolbar(GtkWidget *toolbar)
{
    gtk_widget_set_name(toolbar, "kvn-toolbar");
    GtkWidget *const scan = scan_button(toolbar);
    if (scan)
        gtk_widget_set_name(scan, "kvn-scan");
    lay_flat(toolbar, scan);
    clv_script_keep_focus(toolbar);
}

} // namespace

// What a view leaves out is not there by chance: one that cannot be read shows no more than the view before.
void clv_kvn::load_view_settings(const std::string &file)
{
    const auto view = file.empty() ? kvn_cfg_from_mem("") : kvn_cfg_read(file.c_str());
    if (view) {
        constexpr std::pair<const char *, hidden_part> PARTS[] = {{"Kvn.DisableMenu", HIDE_MENU},
                                                                  {"Kvn.DisableSettings", HIDE_SETTINGS},
                                                                  {"Kvn.DisableCtrl", HIDE_CONTROL_BARS}};
        hidden_by_view = 0;
        for (const auto &[id, part] : PARTS)
            hidden_by_view |= kvn_cfg_id_get_int(view->root, id, 0) ? part : 0u;
        side_bar_inside = kvn_cfg_id_get_int(view->root, "Kvn.SidebarInKvn", 1) != 0;
    } else {
        LogPrint(LOG_TIME, "ERROR: open >%s<\n", file.c_str());
        const std::string why =
            lang_get_string("kvn", "The settings of this view cannot be read") + (":\n" + file);
        gui_post([why] { user_message(why.c_str()); }); // once the window is there
    }
    global_prop.disable_mask = hidden | hidden_by_view;
}

void clv_kvn::load_user_view()
{
    load_view_settings(view_file("config.kvn-cfg"));
    load_side_bar(view_file("kvn-sidebar.kvn-scr"));

    std::string menu_file = view_file("kvn-menu.kvn-scr");
    if (menu_file.empty())
        menu_file = gen_path({KVN_ENV.path_scripte, "kvn-menu.kvn-scr"});
    if (global_prop.disable_mask & HIDE_MENU)
        menu_file.clear();
    clv_script_replace(menu, menu_file, "kvn-menu", keys);
    if (menu)
        gtk_box_pack_start(GTK_BOX(menu_row), menu, TRUE, TRUE, 0);
    clv_script_replace(toolbar, view_file("kvn-toolbar.kvn-scr"), "kvn-toolbar", keys);
    if (toolbar) {
        dress_toolbar(toolbar); // before it has a style
        gtk_container_add(GTK_CONTAINER(toolbar_row), toolbar);
    }
    for (const int bar : {CTRL_SCAN, CTRL_IMG, CTRL_KVN}) // of views without a tool bar of their own
        clv_ctrl_set_ctrl_visible(control_bars, bar, !toolbar);
    gtk_widget_set_visible(control_bars, !toolbar && !(global_prop.disable_mask & HIDE_CONTROL_BARS));
    show_mode();
    kvn_script_signal_send({.name = "signal-script-settings-init", .sender = self});
}

// In a job that has just been opened Return scans. It would make one more job, from whose button the user
// comes.
void clv_kvn::turn_to_scan() const
{
    GtkWidget *const focus = top ? gtk_window_get_focus(top) : nullptr;
    GtkWidget *const scan = toolbar ? scan_button(toolbar) : nullptr;
    if (scan && (!focus || gtk_widget_is_ancestor(focus, toolbar)))
        gtk_widget_grab_focus(scan);
}

// In the window, or as one of its own.
void clv_kvn::load_side_bar(const std::string &file)
{
    if (side_bar)
        gtk_widget_destroy(side_bar);
    side_bar = nullptr;
    if (side_bar_inside && !file.empty()) {
        side_bar = clv_script_from_file(file.c_str(), nullptr, "script-sidebar", keys);
        clv_var_box_pack_start(side_box, side_bar, true, true, 0);
    } else if (!file.empty()) {
        side_script = kvn_script_load_from_file(file.c_str());
        if (side_script)
            side_script->accel_group = keys;
        side_bar = side_script ? kvn_script_exec(*side_script, "script-sidebar-top", nullptr) : nullptr;
        if (!side_bar)
            LogPrint(LOG_TIME, "%s: ERROR load %s\n", __func__, file.c_str());
    }
    if (side_bar) {
        on_signal(side_bar, "destroy", [this] { side_bar = nullptr; });
        gtk_widget_show(side_bar);
    }
    clv_var_box_set_hide(side_box, !side_bar_inside || !side_bar);
    gtk_widget_set_visible(side_box, side_bar_inside && side_bar);
}
