/*
 * Puts the layout scripts around the page and keeps their controls in step with it.
 * clv_view_set_kvn_script makes sure of a signal group, loads a script with it and hands it to the
 * setter of its place. What controls send under that group reaches command() or file_command() by
 * way of listen_to_group. In the other direction the show_ methods bring page state, chosen tool
 * and drawn tools to the scripts, and is_showing keeps command() from taking a control being set
 * for a wish of the user.
 */
#include "foundation/lang.h"
#include "script/clv_script.h"
#include "script/clv_var_box.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "script/signal_command.h"
#include "view/clv_view_members.h"

#include <initializer_list>

// The layout scripts around the page, and what they show of it.

void clv_view::listen_to_group()
{
    // clv_view_set_signal_group takes both off again by name, so a signal added here belongs in
    // its list too.
    kvn_script_signal_follow(
        self,
        {{"signal-view-set-tool", [this](const script_signal_call &call) { return command(call.message); }},
         {"signal-view-cmd", [this](const script_signal_call &call) { return file_command(call); }}},
        {.group = group.c_str()});
}

void clv_view::set_top(GtkWidget *script)
{
    if (top)
        gtk_widget_destroy(top);
    top = script;
    gtk_container_add(GTK_CONTAINER(top_place), top);
    gtk_widget_show(top);
    // A new script knows nothing of the view, so its state is shown anew; the image values follow
    // from show_states, which clv_view_set_kvn_script calls last.
    show_mode(clv_draw_get_active_tool(draw));
    show_drawn();
    show_kind();
}

namespace
{

int height_of(GtkWidget *bar) // with all its tools; it asks for no more than the arrow at its end
{
    int height = 8; // of its border
    gtk_container_foreach(
        GTK_CONTAINER(bar),
        [](GtkWidget *tool, gpointer sum) {
            GtkRequisition size;
            gtk_widget_size_request(tool, &size);
            *static_cast<int *>(sum) += size.height;
        },
        &height);
    return height;
}

// Its columns stand one below the other where the height is enough for all.
void lay_columns(GtkWidget *script, GtkAllocation *place)
{
    const kvn_script_ptr &read = clv_script_get_script(script);
    GtkWidget *const box = read ? kvn_script_search_widget_by_id(*read, "view-tool-left") : nullptr;
    if (!GTK_IS_BOX(box))
        return;
    g_autoptr(GList) bars = gtk_container_get_children(GTK_CONTAINER(box));
    int whole = 0, top = box->allocation.y;
    for (GList *bar = bars; bar; bar = bar->next)
        whole += height_of(GTK_WIDGET(bar->data));
    // Bars of 98 and 128 need 226: a place 300 high stacks them, one of 200 has them side by side.
    const auto wanted = whole <= place->height ? GTK_ORIENTATION_VERTICAL : GTK_ORIENTATION_HORIZONTAL;
    if (gtk_orientable_get_orientation(GTK_ORIENTABLE(box)) != wanted)
        return gtk_orientable_set_orientation(GTK_ORIENTABLE(box), wanted); // and comes back here
    // Each bar gets the height of all its tools, and the next begins where it ends: with the box
    // at 10, those of 98 and 128 begin at 10 and 108.
    for (GList *bar = bars; bar && wanted == GTK_ORIENTATION_VERTICAL; bar = bar->next) {
        const auto column = static_cast<GtkWidget *>(bar->data);
        GtkAllocation its = {box->allocation.x, top, box->allocation.width, height_of(column)};
        gtk_widget_size_allocate(column, &its);
        top += its.height;
    }
}

} // namespace

void clv_view::set_left(GtkWidget *script)
{
    if (left)
        gtk_widget_destroy(left);
    left = script;
    g_signal_connect_after(left, "size-allocate", G_CALLBACK(lay_columns), nullptr);
    clv_var_box_pack_start(left_box, left, true, true, 0);
    gtk_widget_show(left);
    show_drawn();
    show_side_boxes();
}

void clv_view::set_menu(kvn_script_ptr script)
{
    if (menu)
        gtk_widget_destroy(std::exchange(menu, nullptr));
    menu_script = std::move(script);
    // menu is kept only when there is a menu_script, as show_states dereferences that without
    // asking.
    GtkWidget *const made = menu_script ? kvn_script_exec(*menu_script, "view-tool-menu", nullptr) : nullptr;
    if (made && GTK_IS_MENU(made))
        menu = made;
}

void clv_view_set_kvn_script(GtkWidget *view, int type, const char *script)
{
    clv_view &self = view_of(view);
    if (is_gone(self.self))
        return;
    // Scripts are loaded with the group, so it must exist first; the pointer is taken after it, as
    // a new group may move the text.
    if (self.group.empty())
        clv_view_set_signal_group(view, kvn_script_get_signal_group_id("View").c_str());
    const char *const group = self.group.c_str();
    // With VIEW_SCRIPT_FILE added, script is a path, otherwise the text itself. A type without a
    // case of its own is read as a file for the top.
    switch (type) {
    case VIEW_SCRIPT_LEFT:
        self.set_left(clv_script_from_mem(script, group, "view-tool-left", nullptr));
        break;
    case VIEW_SCRIPT_FILE + VIEW_SCRIPT_LEFT:
        self.set_left(clv_script_from_file(script, group, "view-tool-left", nullptr));
        break;
    case VIEW_SCRIPT_TOP: self.set_top(clv_script_from_mem(script, group, "view-tool-top", nullptr)); break;
    case VIEW_SCRIPT_MENU: self.set_menu(kvn_script_load_from_mem(script, "memory", {.name = group})); break;
    case VIEW_SCRIPT_FILE + VIEW_SCRIPT_MENU:
        self.set_menu(kvn_script_load_from_file(script, {.name = group}));
        break;
    case VIEW_SCRIPT_TOOL_BOX:
    case VIEW_SCRIPT_FILE + VIEW_SCRIPT_TOOL_BOX:
        self.set_tool_box_script(type == VIEW_SCRIPT_TOOL_BOX, script);
        break;
    default: self.set_top(clv_script_from_file(script, group, "view-tool-top", nullptr));
    }
    self.show_states();
}

void clv_view_set_kvn_script_common(GtkWidget *view)
{
    clv_view_set_kvn_script(view, VIEW_SCRIPT_TOP, view_script_common().c_str());
}

void clv_view_set_signal_group(GtkWidget *view, const char *group)
{
    clv_view &self = view_of(view);
    // Otherwise the view would still answer to its former group; a null or empty one leaves it
    // listening to none.
    for (const char *const signal : {"signal-view-set-tool", "signal-view-cmd"})
        kvn_script_signal_rem(view, signal);
    self.group = group ? group : "";
    if (!self.group.empty())
        self.listen_to_group();
}

const char *clv_view_get_signal_group(GtkWidget *view) { return view_of(view).group.c_str(); }

// ---- what they show ----

void clv_view::show_states()
{
    // For tool-top with an image and version 0 this gives
    // "tool-top:image_avail":yes+"tool-top:image_version":no.
    const auto values = [this](const std::string &ids) {
        return '"' + ids + ":image_avail\":" + (has_image ? "yes" : "no") + "+\"" + ids +
               ":image_version\":" + (image_version > 0 ? "yes" : "no");
    };
    if (top)
        clv_script_set_drx_par(
            top, (values("tool-top") + "+\"tool-top:fullscreen\":" + (fullscreen ? "yes" : "no")).c_str());
    if (left)
        clv_script_set_drx_par(left, values("tool-left").c_str());
    if (menu)
        kvn_script_update_list_set_drx_par(*menu_script, values("tool-menu").c_str());
    show_tool_box_states();
}

namespace
{

GtkWidget *find(GtkWidget *script, const char *id) // null: it has none
{
    const kvn_script_ptr read = script ? clv_script_get_script(script) : nullptr;
    return read ? kvn_script_search_widget_by_id(*read, id) : nullptr;
}

// Themes know the button by its name.
void mark_button(GtkWidget *item, bool is_marked, const char *name)
{
    // The child of a GtkToolButton is the button itself, so callers check the type of the item
    // first.
    GtkWidget *const button = gtk_bin_get_child(GTK_BIN(item));
    gtk_widget_set_name(button, is_marked ? name : "tool");
    gtk_button_set_relief(GTK_BUTTON(button), is_marked ? GTK_RELIEF_NORMAL : GTK_RELIEF_NONE);
}

} // namespace

// The chosen tool is seen: its name in the bar at the top, and its button pressed.
void clv_view::show_mode(unsigned mode)
{
    const tool_mode_info info = tool_get_mode_info(mode);
    if (GtkWidget *const label = find(top, "display-tool"))
        gtk_label_set_text(GTK_LABEL(label), info.name ? lang_get_string(info.group, info.name) : "");
    // All tools are gone through, so the one chosen before gets the plain look again. A word
    // without a button gives null, which fails the type check.
    for (const view_tool &tool : view_tools())
        if (GtkWidget *const item = find(left, tool.word); GTK_IS_TOOL_BUTTON(item))
            mark_button(item, mode == tool.select, "tool-chosen");
}

// What is drawn does nothing to the page, and to the finished files, until it is applied: nobody can overlook
// the button for it.
void clv_view::show_drawn()
{
    const bool waits = clv_view_tools_present(self, TOOL_PARLIST_CHANGES);
    // apply is no word of view_tools(), so show_mode does not take this mark away.
    for (GtkWidget *const script : {top, left})
        if (GtkWidget *const item = find(script, "apply"); GTK_IS_TOOL_BUTTON(item))
            mark_button(item, waits, "tool-waiting");
}

void clv_view::show_control(const char *id, int kinds, const char *value)
{
    if (!top)
        return;
    // The former value comes back, not false, so that a nested call does not end the outer one's
    // guard.
    const bool before = std::exchange(is_showing, true);
    clv_script_set_drx_val(top, static_cast<unsigned>(kinds), id, value);
    is_showing = before;
}

void clv_view::open_menu(const GdkEventButton &event)
{
    if (menu)
        gtk_menu_popup(GTK_MENU(menu), nullptr, nullptr, nullptr, nullptr, event.button, event.time);
    else if (clv_draw_get_tools(draw) & SELECT_MAGNIFIER)
        open_magnifier({event.x, event.y});
}

void clv_view_set_vr_buttons_sensitive(GtkWidget *view, bool on)
{
    // Holds until the next VIEW_SHOWS, where page_changed compares it with the picture that is
    // there.
    view_of(view).has_image = on;
    view_of(view).show_states();
}

void clv_view_set_image_version(GtkWidget *view, int version)
{
    // Both are set, so page_changed sees no difference and does not work through the scripts for
    // it again.
    view_of(view).page.version = view_of(view).image_version = version;
    view_of(view).show_states();
}
