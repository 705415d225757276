#include "script-widgets/scr_binding.h"

#include "dialog/icon.h"
#include "dialog/widget_class.h"
#include "foundation/log.h"
#include "scanner/kvn_remote_ctrl.h"
#include "script/script_module.h"
#include "script/signal_program.h"

#include <cstdlib>
#include <utility>

namespace
{

GQuark binding_key()
{
    static const GQuark key = g_quark_from_static_string("scr-binding");
    return key;
}

// A child that makes a widget a button to its user: a menu item, a tool button, a toggle.
void set_label(GtkWidget *widget, const char *label)
{
    if (GTK_IS_BUTTON(widget)) {
        gtk_button_set_use_underline(GTK_BUTTON(widget), TRUE);
        gtk_button_set_label(GTK_BUTTON(widget), label);
    } else if (GTK_IS_MENU_ITEM(widget)) {
        gtk_menu_item_set_use_underline(GTK_MENU_ITEM(widget), TRUE);
        gtk_menu_item_set_label(GTK_MENU_ITEM(widget), label);
    } else if (GTK_IS_TOOL_BUTTON(widget)) {
        gtk_tool_button_set_label(GTK_TOOL_BUTTON(widget), label);
    } else if (GTK_IS_LABEL(widget)) {
        gtk_label_set_text(GTK_LABEL(widget), label);
    }
}

void set_picture(GtkWidget *widget, GtkWidget *picture)
{
    if (!picture)
        return;
    if (GTK_IS_BUTTON(widget)) {
        gtk_button_set_image(GTK_BUTTON(widget), picture);
        gtk_button_set_image_position(GTK_BUTTON(widget), GTK_POS_TOP);
    } else if (GTK_IS_IMAGE_MENU_ITEM(widget)) {
        gtk_image_menu_item_set_image(GTK_IMAGE_MENU_ITEM(widget), picture);
    } else if (GTK_IS_TOOL_BUTTON(widget)) {
        gtk_tool_button_set_icon_widget(GTK_TOOL_BUTTON(widget), picture);
        gtk_widget_show(picture);
    } else {
        g_object_unref(g_object_ref_sink(picture));
    }
}

// The item's own picture, else its icon, else that of the signal.
GtkWidget *picture_of(const kvn_script &script, const kvn_script_item &item, const scr_binding &binding)
{
    if (const char *image = kvn_script_get_str(item, "image"))
        return kvn_script_image_new_from_file(&script, image, kvn_script_get_int(item, "image_w", -1),
                                              kvn_script_get_int(item, "image_h", -1));
    const char *icon =
        kvn_script_get_str(item, "icon", binding.properties ? binding.properties->icon : nullptr);
    return icon ? icon_get(icon) : nullptr;
}

bool may_show(const scr_binding &binding)
{
    return binding.visible && (!binding.properties || binding.properties->active);
}

void update_states(GtkWidget *widget, signal_update update)
{
    update.sensitive = update.sensitive && scr_binding_get(widget).sensitive;
    kvn_script_update_states(widget, update);
}

void update_value(GtkWidget *widget, const signal_update &update)
{
    if (!scr_binding_get(widget).changing)
        scr_binding_set_active(widget, update.message && atoi(update.message) != 0);
}

// What the scanner parameter wants that the widget follows.
void update_by_parameter(GtkWidget *widget, int kinds, const char *value)
{
    scr_binding &binding = scr_binding_get(widget);
    if (kinds & (UPDATE_TEXT | UPDATE_VALUE) && value)
        set_label(widget, value);
    if (kinds & (UPDATE_SHOW | UPDATE_HIDE)) {
        binding.visible = !(kinds & UPDATE_HIDE);
        gtk_widget_set_visible(widget, may_show(binding));
    }
    if (kinds & (UPDATE_ON | UPDATE_OFF)) {
        binding.sensitive = !(kinds & UPDATE_OFF);
        if (!kvn_script_signal_update_widget(widget, binding.signal.c_str()))
            gtk_widget_set_sensitive(widget, binding.sensitive);
    }
}

void follow(GtkWidget *widget, scr_binding &binding, unsigned flags)
{
    binding.properties = &script_signal_get_properties(binding.signal.c_str());
    const char *group = binding.group.c_str();
    const void *owner = binding.script.get();
    if (!(flags & BIND_FIXED))
        kvn_script_signal_add_widget(owner, widget, group, binding.signal.c_str(), UPDATE_ON, update_states);
    if (flags & BIND_SWITCH)
        kvn_script_signal_add_widget(owner, widget, group, binding.signal.c_str(), UPDATE_OFF, update_value);
}

// As if the user had done it, and only where he could. An on/off switch takes the state asked for.
void press(GtkWidget *widget, bool on)
{
    if (!gtk_widget_is_sensitive(widget))
        return;
    if (GTK_IS_TOGGLE_BUTTON(widget))
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(widget), on);
    else if (GTK_IS_BUTTON(widget))
        gtk_button_clicked(GTK_BUTTON(widget));
    else if (GTK_IS_MENU_ITEM(widget))
        gtk_menu_item_activate(GTK_MENU_ITEM(widget));
}

void add_hotkey(const kvn_script &script, const kvn_script_item &item, GtkWidget *widget,
                const scr_binding &binding)
{
    if (!script.accel_group)
        return;
    const bool own =
        kvn_script_get_attr(item, "hotkey_enable") && !kvn_script_get_int(item, "hotkey_enable", 1);
    const unsigned key = own                  ? kvn_script_get_uint(item, "key", 0)
                         : binding.properties ? binding.properties->key
                                              : 0,
                   modifier = own                  ? kvn_script_get_uint(item, "modifier", 0)
                              : binding.properties ? binding.properties->modifier
                                                   : 0;
    constexpr unsigned alt_gr = 16; // in files; to X11 that is Num Lock
    if (key)
        gtk_widget_add_accelerator(
            widget, "activate", script.accel_group, key,
            GdkModifierType(modifier & alt_gr ? (modifier & ~alt_gr) | GDK_MOD5_MASK : modifier),
            GTK_ACCEL_VISIBLE);
}

} // namespace

scr_binding &scr_binding_get(GtkWidget *widget)
{
    auto *binding = static_cast<scr_binding *>(g_object_get_qdata(G_OBJECT(widget), binding_key()));
    if (!binding) {
        binding = new scr_binding;
        g_object_set_qdata_full(G_OBJECT(widget), binding_key(), binding,
                                [](gpointer gone) { delete static_cast<scr_binding *>(gone); });
        on_signal(widget, "show", [widget] {
            if (!may_show(scr_binding_get(widget)))
                gtk_widget_hide(widget);
        });
    }
    return *binding;
}

void scr_bind(kvn_script &script, kvn_script_item &item, GtkWidget *widget, unsigned flags)
{
    scr_binding &binding = scr_binding_get(widget);
    binding.script = script.shared_from_this();
    binding.signal = kvn_script_get_str(item, "signal", "");
    binding.group = kvn_script_get_str(item, "signal_group", flags & BIND_GROUP ? script.name.c_str() : "");
    binding.message = kvn_script_get_str(item, "msg", "");
    binding.program = kvn_script_get_str(item, "signal_prg", "");
    if (!binding.signal.empty())
        follow(widget, binding, flags);

    if (const char *label = kvn_script_get_str(item, "label"))
        set_label(widget, label);
    if (const char *tooltip = kvn_script_get_str(item, "tooltip"))
        gtk_widget_set_tooltip_text(widget, tooltip);
    if (!(flags & BIND_NO_PICTURE))
        set_picture(widget, picture_of(script, item, binding));

    if (const char *remote = kvn_script_get_str(item, "remote"))
        scr_bind_remote(widget, remote, flags);
    if (const char *id = kvn_script_get_str(item, "remote_id")) {
        binding.remote_id = id;
        kvn_script_remote_id_add(id, widget);
    }
    if (const char *id = kvn_script_get_str(item, "update_list_id"))
        kvn_script_update_id_add(
            script, binding.group.c_str(), id, widget,
            [widget](int kinds, const char *value) { update_by_parameter(widget, kinds, value); });
    add_hotkey(script, item, widget, binding);
}

void scr_bind_signal(GtkWidget *widget, const char *signal, const char *message, unsigned flags)
{
    scr_binding &binding = scr_binding_get(widget);
    if (!binding.signal.empty())
        kvn_script_signal_rem_widget(widget, binding.signal.c_str());
    binding.signal = signal ? signal : "";
    binding.message = message ? message : "";
    binding.properties = nullptr;
    if (signal)
        follow(widget, binding, flags);
}

void scr_bind_remote(GtkWidget *widget, const char *name, unsigned flags)
{
    scr_binding &binding = scr_binding_get(widget);
    kvn_remote_ctrl_rem_obj_all(widget);
    binding.remote = name ? name : "";
    if (!name)
        return;
    remote_ctrl_obj object;
    object.id = name;
    object.kind = flags & BIND_SWITCH ? REMOTE_TOGGLE : REMOTE_BUTTON;
    object.object = widget;
    object.set = [widget](int code, const char *) -> std::string {
        if (code == REMOTE_SET_ON || code == REMOTE_SET_OFF)
            press(widget, code == REMOTE_SET_ON);
        else
            press(widget, true);
        return {};
    };
    kvn_remote_ctrl_add_obj(std::move(object));
    on_signal(widget, "destroy", [widget] { kvn_remote_ctrl_rem_obj_all(widget); });
}

void scr_bind_visible(GtkWidget *widget, bool visible)
{
    scr_binding_get(widget).visible = visible;
    if (!visible)
        gtk_widget_hide(widget);
}

int scr_binding_send(GtkWidget *widget, const char *message)
{
    scr_binding &binding = scr_binding_get(widget);
    if (binding.changing)
        return 0;
    if (!binding.program.empty())
        return signal_program_run(binding.program.c_str());
    if (binding.signal.empty())
        return 0;
    const kvn_script_ptr script = binding.script; // a handler may end the window
    g_object_ref(widget);
    binding.changing = true; // its own value does not come back
    const std::string own = binding.message;
    const int result = kvn_script_signal_send({.name = binding.signal.c_str(),
                                               .message = message       ? message
                                                          : own.empty() ? nullptr
                                                                        : own.c_str(),
                                               .group = binding.group.c_str(),
                                               .sender = widget});
    scr_binding_get(widget).changing = false;
    g_object_unref(widget);
    return result;
}

void scr_binding_set_active(GtkWidget *widget, bool on)
{
    scr_binding &binding = scr_binding_get(widget);
    const bool before = std::exchange(binding.changing, true);
    if (GTK_IS_TOGGLE_BUTTON(widget))
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(widget), on);
    else if (GTK_IS_CHECK_MENU_ITEM(widget))
        gtk_check_menu_item_set_active(GTK_CHECK_MENU_ITEM(widget), on);
    else if (GTK_IS_TOGGLE_TOOL_BUTTON(widget))
        gtk_toggle_tool_button_set_active(GTK_TOGGLE_TOOL_BUTTON(widget), on);
    binding.changing = before;
}
