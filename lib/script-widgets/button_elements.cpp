#include "dialog/widget_class.h"
#include "script-widgets/elements.h"
#include "script-widgets/scr_binding.h"

// Buttons that send signals and show their state, and labels.

namespace
{

GtkWidget *pack(kvn_script &script, kvn_script_item &item, GtkWidget *parent, GtkWidget *widget)
{
    gtk_widget_show(widget);
    return kvn_script_add(script, item, parent, widget, item.element.c_str(), PACK_CONTAINER) ? widget
                                                                                              : nullptr;
}

GtkWidget *clv_button_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *button = widget_new(widget_subclass("ScrButton", GTK_TYPE_BUTTON));
    item.set_widget(button);
    scr_bind(script, item, button, BIND_PRESS | BIND_GROUP);
    on_signal(button, "clicked", [button] { scr_binding_send(button); });
    return pack(script, item, parent, button);
}

// A toggle that only another one switches off stays on, and says so again.
void toggled(GtkWidget *toggle, bool radio)
{
    if (scr_binding_get(toggle).changing)
        return;
    if (radio)
        scr_binding_set_active(toggle, true);
    scr_binding_send(toggle, gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(toggle)) ? "1" : "0");
}

GtkWidget *clv_toggle_button_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *toggle = widget_new(widget_subclass("ScrToggleButton", GTK_TYPE_TOGGLE_BUTTON));
    item.set_widget(toggle);
    scr_bind(script, item, toggle, BIND_SWITCH);
    const signal_properties *properties = scr_binding_get(toggle).properties;
    const bool radio = kvn_script_get_int(item, "radio", 0) || (properties && properties->typ == 3);
    on_signal(toggle, "toggled", [toggle, radio] { toggled(toggle, radio); });
    return pack(script, item, parent, toggle);
}

// The buttons of a group know one another by a variable of the script, which holds one of them.
void join_group(kvn_script &script, const char *group, GtkWidget *radio)
{
    if (!kvn_script_var_check(script, "radio-group-t", group))
        kvn_script_var_add(script, "radio-group-t", group);
    if (const auto other = kvn_script_var_as<GtkWidget>(script, "radio-group-t", group))
        gtk_radio_button_set_group(GTK_RADIO_BUTTON(radio),
                                   gtk_radio_button_get_group(GTK_RADIO_BUTTON(other.get())));
    kvn_script_var_set_widget(script, "radio-group-t", group, radio);
}

GtkWidget *clv_radio_button_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *radio = widget_new(widget_subclass("ScrRadioButton", GTK_TYPE_RADIO_BUTTON));
    item.set_widget(radio);
    if (const char *group = kvn_script_get_str(item, "group"))
        join_group(script, group, radio);
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(radio), kvn_script_get_int(item, "active", 0) != 0);
    scr_bind(script, item, radio, BIND_FIXED);
    gtk_toggle_button_set_mode(GTK_TOGGLE_BUTTON(radio), FALSE); // looks like a push button
    on_signal(radio, "toggled", [radio] {
        if (scr_binding_get(radio).changing)
            return;
        const bool on = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(radio));
        g_object_ref(radio);
        if (scr_binding_send(radio, on ? "1" : "0") != 0) // refused: it springs back
            scr_binding_set_active(radio, !on);
        g_object_unref(radio);
    });
    return pack(script, item, parent, radio);
}

GtkWidget *clv_label_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *label = widget_new(widget_subclass("ScrLabel", GTK_TYPE_LABEL));
    item.set_widget(label);
    scr_bind(script, item, label, BIND_GROUP | BIND_NO_PICTURE);
    const char *text = kvn_script_get_str(
        item, "name", kvn_script_get_str(item, "text", kvn_script_get_str(item, "label", "Unknown label")));
    gtk_label_set_text(GTK_LABEL(label), text);
    gtk_widget_set_size_request(label, kvn_script_get_int(item, "width", -1),
                                kvn_script_get_int(item, "height", -1));
    return pack(script, item, parent, label);
}

} // namespace

std::span<const kvn_script_element> scr_button_elements()
{
    static constexpr kvn_script_element rows[] = {
        {"button", clv_button_script},
        {"toggle_button", clv_toggle_button_script},
        {"radio_button", clv_radio_button_script},
        {"label", clv_label_script},
    };
    return rows;
}
