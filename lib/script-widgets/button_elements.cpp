#include "dialog/widget_class.h"
#include "script-widgets/scr_button.h"
#include "script/elements.h"

// Buttons that send signals and show their state, and labels.

namespace
{

GtkWidget *clv_button_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *button = scr_button_new();
    scr_bind(script, item, button, BIND_PRESS | BIND_GROUP);
    return scr_pack(script, item, parent, button);
}

GtkWidget *clv_toggle_button_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *toggle = scr_toggle_button_new();
    scr_bind(script, item, toggle, BIND_SWITCH);
    return scr_pack(script, item, parent, toggle);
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
    if (const char *group = kvn_script_get_str(item, "group"))
        join_group(script, group, radio);
    on_signal(radio, "toggled", [radio] { scr_binding_chosen(radio); });
    if (kvn_script_get_int(item, "active", 0))
        scr_binding_set_active(radio, true);
    scr_bind(script, item, radio, BIND_FIXED);
    gtk_toggle_button_set_mode(GTK_TOGGLE_BUTTON(radio), FALSE); // looks like a push button
    return scr_pack(script, item, parent, radio);
}

GtkWidget *clv_label_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *label = widget_new(widget_subclass("ScrLabel", GTK_TYPE_LABEL));
    scr_bind(script, item, label, BIND_GROUP | BIND_NO_PICTURE);
    const char *text = kvn_script_get_str(
        item, "name", kvn_script_get_str(item, "text", kvn_script_get_str(item, "label", "Unknown label")));
    gtk_label_set_text(GTK_LABEL(label), text);
    gtk_widget_set_size_request(label, kvn_script_get_int(item, "width", -1),
                                kvn_script_get_int(item, "height", -1));
    return scr_pack(script, item, parent, label);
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
