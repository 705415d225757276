#include "dialog/widget_class.h"
#include "script-widgets/elements.h"
#include "script-widgets/scr_binding.h"

#include <map>

// Menus and tool bars.

namespace
{

// ---- menus ----

bool is_menu(kvn_script &script, const kvn_script_item &item, GtkWidget *parent)
{
    if (parent && GTK_IS_MENU_SHELL(parent))
        return true;
    kvn_script_printf_error(script, "%s: ERROR: parent must be a GTK_MENU_SHELL", item.element.c_str());
    return false;
}

// At the end, unless the item says where.
GtkWidget *insert(const kvn_script_item &item, GtkWidget *menu, GtkWidget *entry)
{
    const int position = kvn_script_get_int(item, "insert", kvn_script_get_int(item, "prepend", 0) ? 0 : -1);
    gtk_menu_shell_insert(GTK_MENU_SHELL(menu), entry, position);
    gtk_widget_show(entry);
    return entry;
}

template <GType (*parent_type)(), bool with_group>
GtkWidget *build_menu_item(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    if (!is_menu(script, item, parent))
        return nullptr;
    GtkWidget *entry =
        with_group ? widget_new(widget_subclass("ScrMenuItem", parent_type())) : widget_new(parent_type());
    item.set_widget(entry);
    if (with_group && !kvn_script_get_attr(item, "label"))
        gtk_menu_item_set_label(GTK_MENU_ITEM(entry), "unknown label");
    scr_bind(script, item, entry, with_group ? BIND_PRESS | BIND_GROUP : +BIND_PRESS);
    if (!scr_binding_get(entry).signal.empty() || !scr_binding_get(entry).program.empty())
        on_signal(entry, "activate", [entry] { scr_binding_send(entry); });
    return insert(item, parent, entry);
}

GtkWidget *clv_check_menu_item_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    if (!is_menu(script, item, parent))
        return nullptr;
    GtkWidget *entry = gtk_check_menu_item_new();
    item.set_widget(entry);
    if (!kvn_script_get_attr(item, "label"))
        gtk_menu_item_set_label(GTK_MENU_ITEM(entry), "unknown label");
    scr_bind(script, item, entry, BIND_SWITCH | BIND_NO_PICTURE);
    const signal_properties *properties = scr_binding_get(entry).properties;
    const bool radio = kvn_script_get_int(item, "radio", 0) || (properties && properties->typ == 3);
    on_signal(entry, "toggled", [entry, radio] {
        if (scr_binding_get(entry).changing)
            return;
        if (radio)
            scr_binding_set_active(entry, true);
        scr_binding_send(entry, gtk_check_menu_item_get_active(GTK_CHECK_MENU_ITEM(entry)) ? "1" : "0");
    });
    return insert(item, parent, entry);
}

GtkWidget *clv_separator_menu_item_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    if (!is_menu(script, item, parent))
        return nullptr;
    GtkWidget *separator = gtk_separator_menu_item_new();
    item.set_widget(separator);
    return insert(item, parent, separator);
}

GtkWidget *clv_menu_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    if (parent && !GTK_IS_MENU_ITEM(parent)) {
        kvn_script_printf_error(script, "clv_menu_script: ERROR: parent must be a GTK_MENU_ITEM");
        return nullptr;
    }
    GtkWidget *menu = widget_new(widget_subclass("ScrMenu", GTK_TYPE_MENU));
    item.set_widget(menu);
    if (const char *title = kvn_script_get_str(item, "title"))
        gtk_menu_set_title(GTK_MENU(menu), title);
    if (script.accel_group)
        gtk_menu_set_accel_group(GTK_MENU(menu), script.accel_group);
    if (parent)
        gtk_menu_item_set_submenu(GTK_MENU_ITEM(parent), menu);
    return menu;
}

GtkWidget *pack(kvn_script &script, kvn_script_item &item, GtkWidget *parent, GtkWidget *widget)
{
    item.set_widget(widget);
    gtk_widget_show(widget);
    return kvn_script_add(script, item, parent, widget, item.element.c_str(), PACK_CONTAINER) ? widget
                                                                                              : nullptr;
}

GtkWidget *clv_menu_bar_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return pack(script, item, parent, widget_new(widget_subclass("ScrMenuBar", GTK_TYPE_MENU_BAR)));
}

GtkWidget *clv_separator_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    // A line across the direction of its box.
    const bool upright = parent && GTK_IS_ORIENTABLE(parent) &&
                         gtk_orientable_get_orientation(GTK_ORIENTABLE(parent)) == GTK_ORIENTATION_HORIZONTAL;
    return pack(script, item, parent, upright ? gtk_vseparator_new() : gtk_hseparator_new());
}

// ---- tool bars ----

struct scr_toolbar {
    explicit scr_toolbar(GtkWidget *) {}
    std::map<std::string, GtkWidget *> radio_groups; // the newest button of each
};

GType toolbar_type()
{
    static const GType type = widget_class<scr_toolbar>("ScrToolbar", GTK_TYPE_TOOLBAR);
    return type;
}

GtkWidget *clv_toolbar_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *toolbar = widget_new(toolbar_type());
    if (kvn_script_get_int(item, "orientation", 0) == 2)
        gtk_orientable_set_orientation(GTK_ORIENTABLE(toolbar), GTK_ORIENTATION_VERTICAL);
    gtk_toolbar_set_style(GTK_TOOLBAR(toolbar), GTK_TOOLBAR_ICONS);
    gtk_toolbar_set_show_arrow(GTK_TOOLBAR(toolbar), kvn_script_get_int(item, "show_arrow", 1) != 0);
    return pack(script, item, parent, toolbar);
}

GtkWidget *pack_tool(kvn_script &script, kvn_script_item &item, GtkWidget *parent, GtkWidget *tool)
{
    const bool in_toolbar = parent && G_TYPE_CHECK_INSTANCE_TYPE(parent, toolbar_type());
    if (!in_toolbar && !(parent && GTK_IS_BOX(parent))) {
        kvn_script_printf_error(script, "%s: The parent must be an SCR_TOOLBAR or GTK_BOX",
                                item.element.c_str());
        gtk_widget_destroy(GTK_WIDGET(g_object_ref_sink(tool)));
        g_object_unref(tool);
        return nullptr;
    }
    item.set_widget(tool);
    gtk_widget_show(tool);
    return kvn_script_add(script, item, parent, tool, item.element.c_str(),
                          in_toolbar ? PACK_TOOLBAR : PACK_BOX)
               ? tool
               : nullptr;
}

// A tool that follows a scanner parameter waits for it to be there.
void wait_for_parameter(const kvn_script_item &item, GtkWidget *tool)
{
    if (kvn_script_get_attr(item, "update_list_id")) {
        scr_binding_get(tool).sensitive = false;
        gtk_widget_set_sensitive(tool, FALSE);
    }
}

GtkWidget *clv_tool_button_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *tool =
        pack_tool(script, item, parent, widget_new(widget_subclass("ScrToolButton", GTK_TYPE_TOOL_BUTTON)));
    if (!tool)
        return nullptr;
    scr_bind(script, item, tool, BIND_GROUP);
    wait_for_parameter(item, tool);
    on_signal(tool, "clicked", [tool] { scr_binding_send(tool); });
    return tool;
}

bool is_on(GtkWidget *tool) { return gtk_toggle_tool_button_get_active(GTK_TOGGLE_TOOL_BUTTON(tool)); }

GtkWidget *clv_tool_toggle_button_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *tool =
        pack_tool(script, item, parent,
                  widget_new(widget_subclass("ScrToolToggleButton", GTK_TYPE_TOGGLE_TOOL_BUTTON)));
    if (!tool)
        return nullptr;
    scr_bind(script, item, tool, BIND_SWITCH | BIND_GROUP);
    on_signal(tool, "toggled", [tool] {
        if (!scr_binding_get(tool).changing)
            scr_binding_send(tool, is_on(tool) ? "1" : "0");
    });
    return tool;
}

GtkWidget *clv_tool_radio_button_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    const char *group = kvn_script_get_str(item, "radio_group");
    if (!group || !parent || !G_TYPE_CHECK_INSTANCE_TYPE(parent, toolbar_type())) {
        kvn_script_printf_error(script, "tool_radio_button: ERROR: %s",
                                group ? "no tool bar" : "Missing radio_group name");
        return nullptr;
    }
    GtkWidget *tool = widget_new(widget_subclass("ScrToolRadioButton", GTK_TYPE_RADIO_TOOL_BUTTON));
    GtkWidget *&newest = members<scr_toolbar>(parent).radio_groups[group];
    if (newest)
        gtk_radio_tool_button_set_group(GTK_RADIO_TOOL_BUTTON(tool),
                                        gtk_radio_tool_button_get_group(GTK_RADIO_TOOL_BUTTON(newest)));
    newest = tool;
    if (!pack_tool(script, item, parent, tool))
        return nullptr;
    gtk_toggle_tool_button_set_active(GTK_TOGGLE_TOOL_BUTTON(tool),
                                      kvn_script_get_int(item, "active", 0) != 0);
    scr_bind(script, item, tool, BIND_GROUP);
    wait_for_parameter(item, tool);
    on_signal(tool, "toggled", [tool] {
        scr_binding &binding = scr_binding_get(tool);
        const bool on = is_on(tool);
        if (binding.changing ||
            (!binding.message.empty() && !on)) // with a message only the one that is on speaks
            return;
        g_object_ref(tool);
        if (scr_binding_send(tool, !binding.message.empty() ? nullptr : on ? "1" : "0") != 0)
            scr_binding_set_active(tool, !on);
        g_object_unref(tool);
    });
    return tool;
}

GtkWidget *clv_tool_item_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *tool = widget_new(widget_subclass("ScrToolItem", GTK_TYPE_TOOL_ITEM));
    gtk_tool_item_set_expand(GTK_TOOL_ITEM(tool), kvn_script_get_int(item, "expand", 0) != 0);
    gtk_tool_item_set_homogeneous(GTK_TOOL_ITEM(tool), kvn_script_get_int(item, "homogeneous", 0) != 0);
    return pack_tool(script, item, parent, tool);
}

GtkWidget *clv_tool_separator_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *tool = widget_new(widget_subclass("ScrToolSeparator", GTK_TYPE_SEPARATOR_TOOL_ITEM));
    gtk_separator_tool_item_set_draw(GTK_SEPARATOR_TOOL_ITEM(tool), kvn_script_get_int(item, "draw", 1) != 0);
    return pack_tool(script, item, parent, tool);
}

} // namespace

std::span<const kvn_script_element> scr_menu_elements()
{
    static constexpr kvn_script_element rows[] = {
        {"menu_bar", clv_menu_bar_script},
        {"menu", clv_menu_script},
        {"menu_item", build_menu_item<gtk_menu_item_get_type, true>},
        {"menu_image_item", build_menu_item<gtk_image_menu_item_get_type, false>},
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
