/*
 * Loads the menu, toolbar and side bar of a view from its files into boxes that stay in the
 * window, so a view can be replaced while the program runs. The settings of the view come first,
 * as they decide whether there is a menu and where the side bar lies. All three parts share one
 * group of shortcut keys. The two turn_to functions place the keyboard focus in the toolbar.
 */
#include "mainwin/user_view.h"

#include "commands/user_talk.h"
#include "config/global_prop.h"
#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "dialog/widget_class.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "mainwin/fit_words.h"
#include "platform/gui_call.h"
#include "script/clv_script.h"
#include "script/clv_var_box.h"

namespace
{

// The callers take an empty result to mean that there is no such file.
std::string view_file(const char *name) { return kvn_env_check_view_file("scripte", name); }

// Buttons lie flat in the bar, so that the one for scanning stands out. Themes know both by their names.
void lay_flat(GtkWidget *widget, gpointer scan)
{
    // A flattened button is not searched further, and a combo box is passed over, so the button
    // inside it keeps its relief.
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
    // Without a scan button the null matches no widget, and all the buttons found are flattened.
    lay_flat(toolbar, scan);
    clv_script_keep_focus(toolbar);
}

} // namespace

user_view::user_view()
    : side_box(clv_var_hbox_new()),
      menu_row(gtk_hbox_new(FALSE, 0)),
      toolbar_row(fit_words_new()),
      keys(gtk_accel_group_new())
{
    clv_var_box_set_cfg_name(side_box, "SideBar", false);
    clv_var_box_set_kept(side_box);
    clv_var_box_set_tooltip(side_box, lang_get_string("kvn", "Open/Close Sidebar"));
    gtk_widget_show(menu_row);
    gtk_widget_show(toolbar_row);
}

user_view::~user_view()
{
    // Destroying it runs the handler from load_side_bar, which writes to this object and so has to
    // come while it still exists. If the bar went earlier, that handler has cleared the pointer.
    if (side_bar_) // in a window of its own
        gtk_widget_destroy(side_bar_);
    // The reference from gtk_accel_group_new belongs to this object.
    g_object_unref(keys);
}

// What a view leaves out is not there by chance: one that cannot be read shows no more than the view before.
void user_view::load_settings(const std::string &file)
{
    // No file is not an error: an empty configuration gives the defaults, with nothing hidden and
    // the side bar inside.
    const auto view = file.empty() ? kvn_cfg_from_mem("") : kvn_cfg_read(file.c_str());
    if (view) {
        constexpr std::pair<const char *, hidden_part> PARTS[] = {{"Kvn.DisableMenu", HIDE_MENU},
                                                                  {"Kvn.DisableSettings", HIDE_SETTINGS},
                                                                  {"Kvn.DisableCtrl", HIDE_CONTROL_BARS}};
        // Starts from nothing, so parts that the last view had hidden come back. What hidden_
        // holds is kept apart and added below.
        hidden_by_view_ = 0;
        for (const auto &[id, part] : PARTS)
            hidden_by_view_ |= kvn_cfg_id_get_int(view->root, id, 0) ? part : 0u;
        side_bar_inside_ = kvn_cfg_id_get_int(view->root, "Kvn.SidebarInKvn", 1) != 0;
    } else {
        LogPrint(LOG_TIME, "ERROR: open >%s<\n", file.c_str());
        const std::string why =
            lang_get_string("kvn", "The settings of this view cannot be read") + (":\n" + file);
        // Runs after this function has returned, hence its own copy of the text.
        gui_post([why] { user_message(why.c_str()); }); // once the window is there
    }
    global_prop.disable_mask = hidden_ | hidden_by_view_;
}

void user_view::load()
{
    load_settings(view_file("config.kvn-cfg"));
    load_side_bar(view_file("kvn-sidebar.kvn-scr"));

    // The menu falls back on the general one when the view has none; toolbar and side bar do not.
    std::string menu_file = view_file("kvn-menu.kvn-scr");
    if (menu_file.empty())
        menu_file = gen_path({KVN_ENV.path_scripte, "kvn-menu.kvn-scr"});
    // Comes after the fallback, or a hidden menu would return through it.
    if (global_prop.disable_mask & HIDE_MENU)
        menu_file.clear();
    clv_script_replace(menu_, menu_file, "kvn-menu", keys);
    if (menu_)
        gtk_box_pack_start(GTK_BOX(menu_row), menu_, TRUE, TRUE, 0);
    clv_script_replace(toolbar_, view_file("kvn-toolbar.kvn-scr"), "kvn-toolbar", keys);
    if (toolbar_) {
        dress_toolbar(toolbar_); // before it has a style
        gtk_container_add(GTK_CONTAINER(toolbar_row), toolbar_);
    }
}

void user_view::turn_to_toolbar(GtkWindow *top) const
{
    // Acts only while nothing has the focus, so it does not pull the user out of a field.
    if (toolbar_ && !gtk_window_get_focus(top))
        gtk_widget_child_focus(toolbar_, GTK_DIR_TAB_FORWARD);
}

void user_view::turn_to_scan(GtkWindow *top) const
{
    GtkWidget *const focus = top ? gtk_window_get_focus(top) : nullptr;
    GtkWidget *const scan = toolbar_ ? scan_button(toolbar_) : nullptr;
    // Focus elsewhere in the window, such as in an entry, is left alone; it moves within the
    // toolbar or when there is none. A null window counts as having none.
    if (scan && (!focus || gtk_widget_is_ancestor(focus, toolbar_)))
        gtk_widget_grab_focus(scan);
}

// In the window, or as one of its own.
void user_view::load_side_bar(const std::string &file)
{
    if (side_bar_)
        gtk_widget_destroy(side_bar_);
    side_bar_ = nullptr;
    if (side_bar_inside_ && !file.empty()) {
        side_bar_ = clv_script_from_file(file.c_str(), nullptr, "script-sidebar", keys);
        clv_var_box_pack_start(side_box, side_bar_, true, true, 0);
    } else if (!file.empty()) {
        // Kept as a member, so that the script outlasts this call together with the window made
        // from it.
        side_script_ = kvn_script_load_from_file(file.c_str());
        if (side_script_)
            side_script_->accel_group = keys;
        side_bar_ = side_script_ ? kvn_script_exec(*side_script_, "script-sidebar-top", nullptr) : nullptr;
        if (!side_bar_)
            LogPrint(LOG_TIME, "%s: ERROR load %s\n", __func__, file.c_str());
    }
    if (side_bar_) {
        // The user can close a side bar that is a window of its own; the next load must then find
        // no bar to destroy.
        on_signal(side_bar_, "destroy", [this] { side_bar_ = nullptr; });
        gtk_widget_show(side_bar_);
    }
    // The box has nothing to show when the bar lies outside or could not be made, so it is hidden
    // in both cases.
    clv_var_box_set_hide(side_box, !side_bar_inside_ || !side_bar_);
    gtk_widget_set_visible(side_box, side_bar_inside_ && side_bar_);
}
