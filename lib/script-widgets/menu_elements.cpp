/*
 * Builders for menus, their entries, tool bars and the tools in them. An entry or tool is made,
 * tied to its signal by scr_bind, and connected so that a click ends in scr_binding_pressed,
 * scr_binding_switched or scr_binding_chosen. Entries then go through insert into a menu shell,
 * tools through pack_tool into a bar or a box. Entries check their parent first with is_menu,
 * because GTK can insert them only into a menu shell.
 */
#include "dialog/widget_class.h"
#include "script-widgets/scr_binding.h"
#include "script/elements.h"

#include <cstring>

// Menus and tool bars.

namespace
{

// ---- menus ----

bool is_menu(kvn_script &script, const kvn_script_item &item, GtkWidget *parent)
{
    if (parent && GTK_IS_MENU_SHELL(parent))
        return true;
    // The error is reported here, under the name of the element; what is returned instead of an
    // entry is up to the caller.
    kvn_script_printf_error(script, "%s: ERROR: parent must be a GTK_MENU_SHELL", item.element.c_str());
    return false;
}

// At the end, unless the item says where.
GtkWidget *insert(kvn_script_item &item, GtkWidget *menu, GtkWidget *entry)
{
    item.set_widget(entry);
    // "insert" goes before "prepend", and without both the entry is appended. So insert=2 gives 2,
    // prepend=1 alone gives 0, the top, and neither gives -1, which GTK takes as the end.
    const int position = kvn_script_get_int(item, "insert", kvn_script_get_int(item, "prepend", 0) ? 0 : -1);
    gtk_menu_shell_insert(GTK_MENU_SHELL(menu), entry, position);
    gtk_widget_show(entry);
    return entry;
}

GtkWidget *bind_and_insert(kvn_script &script, kvn_script_item &item, GtkWidget *menu, GtkWidget *entry,
                           unsigned flags)
{
    // Each entry of a menu is asked for with BIND_RIGHT, so it follows the rights of the user if
    // its signal has a mode.
    scr_bind(script, item, entry, flags | BIND_RIGHT);
    // A switch listens to "toggled", which also comes when the program changes its state;
    // scr_binding_switched tells the two apart. The others only need "activate".
    if (flags & BIND_SWITCH)
        on_signal(entry, "toggled", [entry] { scr_binding_switched(entry); });
    else
        on_signal(entry, "activate", [entry] { scr_binding_pressed(entry); });
    return insert(item, menu, entry);
}

GtkWidget *clv_menu_item_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    // Null, where the entries below give back the parent.
    if (!is_menu(script, item, parent))
        return nullptr;
    GtkWidget *entry = widget_new(widget_subclass("ScrMenuItem", GTK_TYPE_MENU_ITEM));
    // Stands there until scr_bind finds a "label"; an item without one shows this text.
    gtk_menu_item_set_label(GTK_MENU_ITEM(entry), "unknown label");
    // BIND_GROUP is given only here among the menu entries: the signal goes to the group of the
    // item or, without one, to that named like the script. The other entries send with an empty
    // group.
    return bind_and_insert(script, item, parent, entry, BIND_PRESS | BIND_GROUP | BIND_NO_PICTURE);
}

// These are left out where there is no menu: the rest of the window is built.

GtkWidget *clv_menu_image_item_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return is_menu(script, item, parent)
               ? bind_and_insert(script, item, parent, gtk_image_menu_item_new(), BIND_PRESS)
               : parent;
}

GtkWidget *clv_check_menu_item_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return is_menu(script, item, parent)
               ? bind_and_insert(script, item, parent, gtk_check_menu_item_new_with_label("unknown label"),
                                 BIND_SWITCH | BIND_NO_PICTURE)
               : parent;
}

GtkWidget *clv_separator_menu_item_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    // A separator has no signal, so it is inserted without being bound.
    return is_menu(script, item, parent) ? insert(item, parent, gtk_separator_menu_item_new()) : parent;
}

GtkWidget *clv_menu_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    // A menu without a parent is allowed and belongs to no entry. Just a parent of the wrong kind
    // is an error.
    if (parent && !GTK_IS_MENU_ITEM(parent)) {
        kvn_script_printf_error(script, "clv_menu_script: ERROR: parent must be a GTK_MENU_ITEM");
        return nullptr;
    }
    GtkWidget *menu = widget_new(widget_subclass("ScrMenu", GTK_TYPE_MENU));
    // The menu is registered but not shown: as a submenu it comes up when its entry is opened.
    item.set_widget(menu);
    if (const char *title = kvn_script_get_str(item, "title"))
        gtk_menu_set_title(GTK_MENU(menu), title);
    if (parent)
        gtk_menu_item_set_submenu(GTK_MENU_ITEM(parent), menu);
    return menu;
}

GtkWidget *clv_menu_bar_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return scr_pack(script, item, parent, widget_new(widget_subclass("ScrMenuBar", GTK_TYPE_MENU_BAR)));
}

GtkWidget *clv_separator_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    // A line across the direction of its box.
    const bool upright = parent && GTK_IS_ORIENTABLE(parent) &&
                         gtk_orientable_get_orientation(GTK_ORIENTABLE(parent)) == GTK_ORIENTATION_HORIZONTAL;
    // In a horizontal box the line is vertical. In a vertical box, without a parent, or in a
    // parent that has no direction, it is horizontal.
    GtkWidget *separator = widget_new(widget_subclass("ScrSeparator", GTK_TYPE_SEPARATOR));
    gtk_orientable_set_orientation(GTK_ORIENTABLE(separator),
                                   upright ? GTK_ORIENTATION_VERTICAL : GTK_ORIENTATION_HORIZONTAL);
    return scr_pack(script, item, parent, separator);
}

// ---- tool bars ----

GtkWidget *clv_toolbar_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *toolbar = widget_new(widget_subclass("ScrToolbar", GTK_TYPE_TOOLBAR));
    // Just 2 turns the bar; any other value leaves it horizontal, as GTK makes it.
    if (kvn_script_get_int(item, "orientation", 0) == 2)
        gtk_orientable_set_orientation(GTK_ORIENTABLE(toolbar), GTK_ORIENTATION_VERTICAL);
    // Set here, the style no longer follows the setting of the desktop, and labels stay hidden.
    gtk_toolbar_set_style(GTK_TOOLBAR(toolbar), GTK_TOOLBAR_ICONS);
    gtk_toolbar_set_show_arrow(GTK_TOOLBAR(toolbar), kvn_script_get_int(item, "show_arrow", 1) != 0);
    return scr_pack(script, item, parent, toolbar);
}

// Into a tool bar or a box.
GtkWidget *pack_tool(kvn_script &script, kvn_script_item &item, GtkWidget *parent, GtkWidget *tool)
{
    // The tool is registered and shown before it is added. If the parent does not take it, the
    // caller gets null. A missing parent counts as a tool bar, so that kvn_script_add gets to
    // decide about it.
    item.set_widget(tool);
    gtk_widget_show(tool);
    return kvn_script_add(script, item, parent, tool, item.element.c_str(),
                          parent && GTK_IS_BOX(parent) ? PACK_BOX : PACK_TOOLBAR)
               ? tool
               : nullptr;
}

// For tools that are pressed. scr_bind leaves out hotkeys and remote names for tool items, so
// BIND_GROUP is all that they need.
void bind_tool(kvn_script &script, kvn_script_item &item, GtkWidget *tool)
{
    if (kvn_script_get_attr(item, "update_list_id")) { // it waits until the parameter is there
        // Has to come before scr_bind: the binding is created here, and scr_bind keeps its
        // sensitive flag. Otherwise the first update of the signal could make the tool usable too
        // early. UPDATE_ON from the parameter sets the flag again in update_by_parameter.
        scr_binding_get(tool).sensitive = false;
        gtk_widget_set_sensitive(tool, FALSE);
    }
    scr_bind(script, item, tool, BIND_GROUP);
}

GtkWidget *clv_tool_button_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *tool = widget_new(widget_subclass("ScrToolButton", GTK_TYPE_TOOL_BUTTON));
    bind_tool(script, item, tool);
    on_signal(tool, "clicked", [tool] { scr_binding_pressed(tool); });
    return pack_tool(script, item, parent, tool);
}

GtkWidget *clv_tool_toggle_button_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *tool = widget_new(widget_subclass("ScrToolToggleButton", GTK_TYPE_TOGGLE_TOOL_BUTTON));
    // Not through bind_tool: a toggle does not wait for its parameter, and without BIND_GROUP its
    // signal has an empty group.
    scr_bind(script, item, tool, BIND_SWITCH);
    on_signal(tool, "toggled", [tool] { scr_binding_switched(tool); });
    return pack_tool(script, item, parent, tool);
}

// Another radio button of that group in the same bar. Null: there is none yet.
GtkRadioToolButton *find_radio(GtkWidget *bar, const char *group)
{
    GtkRadioToolButton *found = nullptr;
    // GTK hands out a new list, which is freed below; the tools in it still belong to the bar.
    GList *tools = bar ? gtk_container_get_children(GTK_CONTAINER(bar)) : nullptr;
    // Tools without a "group" are passed over. The names come from clv_tool_radio_button_script,
    // which leaves one at each radio button that it makes.
    for (GList *tool = tools; tool && !found; tool = tool->next)
        if (const auto name = static_cast<const char *>(g_object_get_data(G_OBJECT(tool->data), "group")))
            found = strcmp(name, group) == 0 ? GTK_RADIO_TOOL_BUTTON(tool->data) : nullptr;
    g_list_free(tools);
    return found;
}

GtkWidget *clv_tool_radio_button_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    const char *group = kvn_script_get_str(item, "radio_group");
    // Checked before the widget is made, so there is nothing to clean up.
    if (!group) {
        kvn_script_printf_error(script, "tool_radio_button: ERROR: Missing radio_group name");
        return nullptr;
    }
    GtkWidget *tool = widget_new(widget_subclass("ScrToolRadioButton", GTK_TYPE_RADIO_TOOL_BUTTON));
    // Before the binding is made: scr_binding_get notes in was_on whether the button is on. A
    // radio button by itself is on, and goes off when it joins the group of another.
    if (GtkRadioToolButton *other = find_radio(parent, group))
        gtk_radio_tool_button_set_group(GTK_RADIO_TOOL_BUTTON(tool), gtk_radio_tool_button_get_group(other));
    // The widget owns a copy of the name, for the next button that looks for its group.
    g_object_set_data_full(G_OBJECT(tool), "group", g_strdup(group), g_free);
    // Only reported: the button is built all the same, but a click on it sends nothing.
    if (!kvn_script_get_attr(item, "signal"))
        kvn_script_printf_error(script, "tool_radio_button: ERROR: Missing signal name");

    on_signal(tool, "clicked", [tool] { scr_binding_chosen(tool); });
    // scr_binding_set_active raises the setting flag, so a click that comes from this only notes
    // who is on, and no signal is sent while the window is being built.
    if (kvn_script_get_int(item, "active", 0))
        scr_binding_set_active(tool, true);
    bind_tool(script, item, tool);
    return pack_tool(script, item, parent, tool);
}

GtkWidget *clv_tool_item_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *tool = widget_new(widget_subclass("ScrToolItem", GTK_TYPE_TOOL_ITEM));
    // Both are off unless the item asks for them, so by default the tool is as wide as what it
    // holds.
    gtk_tool_item_set_expand(GTK_TOOL_ITEM(tool), kvn_script_get_int(item, "expand", 0) != 0);
    gtk_tool_item_set_homogeneous(GTK_TOOL_ITEM(tool), kvn_script_get_int(item, "homogeneous", 0) != 0);
    return pack_tool(script, item, parent, tool);
}

GtkWidget *clv_tool_separator_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *tool = widget_new(widget_subclass("ScrToolSeparator", GTK_TYPE_SEPARATOR_TOOL_ITEM));
    // With draw=0 it is just a gap.
    gtk_separator_tool_item_set_draw(GTK_SEPARATOR_TOOL_ITEM(tool), kvn_script_get_int(item, "draw", 1) != 0);
    return pack_tool(script, item, parent, tool);
}

} // namespace

std::span<const kvn_script_element> scr_menu_elements()
{
    // The separator of a tool bar goes by two names, which share one builder.
    static constexpr kvn_script_element rows[] = {
        {"menu_bar", clv_menu_bar_script},
        {"menu", clv_menu_script},
        {"menu_item", clv_menu_item_script},
        {"menu_image_item", clv_menu_image_item_script},
        {"menu_check_item", clv_check_menu_item_script},
        {"menu_separator_item", clv_separator_menu_item_script},
        {"separator", clv_separator_script},
        {"toolbar", clv_toolbar_script},
        {"tool_item", clv_tool_item_script},
        {"tool_button", clv_tool_button_script},
        {"tool_toggle_button", clv_tool_toggle_button_script},
        {"tool_radio_button", clv_tool_radio_button_script},
        {"tool_separator", clv_tool_separator_script},
        {"separator_tool_item", clv_tool_separator_script},
    };
    return rows;
}
