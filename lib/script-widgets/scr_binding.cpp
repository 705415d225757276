/*
 * Ties a button, menu entry or tool to a signal. Each widget carries one scr_binding, made on
 * first use and deleted with it. scr_bind fills it from a layout item, then follow registers the
 * widget for updates of its signal, and the scr_binding_ functions send the signal when the user
 * acts. Two flags keep both directions apart: setting is raised while the program switches a
 * widget, sending while the widget's own signal is on its way. Whether a widget is usable or shown
 * is worked out from several conditions together, so these are changed in the binding, not only in
 * GTK.
 */
#include "script-widgets/scr_binding.h"

#include "dialog/clv_status.h"
#include "dialog/icon.h"
#include "dialog/widget_class.h"
#include "dialog/window_front.h"
#include "foundation/clv_lex.h"
#include "platform/gui_call.h"
#include "remote/kvn_remote_ctrl.h"
#include "script/script_module.h"
#include "script/signal_command.h"
#include "script/signal_program.h"
#include "script/signal_properties.h"
#include "script/signal_widgets.h"
#include "users/modes.h"

#include <gdk/gdkkeysyms.h>

#include <cstdlib>
#include <utility>
#include <vector>

namespace
{

// The key under which the binding hangs on its widget; the static keeps the lookup of the name to
// the first call.
GQuark binding_key()
{
    static const GQuark key = g_quark_from_static_string("scr-binding");
    return key;
}

// Radio buttons are covered as well, since GTK derives them from these classes.
bool is_switch(GtkWidget *widget)
{
    return GTK_IS_TOGGLE_BUTTON(widget) || GTK_IS_CHECK_MENU_ITEM(widget) ||
           GTK_IS_TOGGLE_TOOL_BUTTON(widget);
}

bool is_on(GtkWidget *widget)
{
    gboolean on = FALSE;
    // Only switches have the "active" property; GTK would warn about the others, so they count as
    // off.
    if (is_switch(widget))
        g_object_get(widget, "active", &on, nullptr);
    return on;
}

// ---- what a widget shows ----

void set_label(GtkWidget *widget, const char *label, bool mnemonic)
{
    // With mnemonic set, an underscore marks the key for the letter after it. Text that comes
    // while the program runs is set without it, so "a_b" shows its underscore. A plain label never
    // takes a mnemonic here.
    if (GTK_IS_BUTTON(widget)) {
        gtk_button_set_use_underline(GTK_BUTTON(widget), mnemonic);
        gtk_button_set_label(GTK_BUTTON(widget), label);
    } else if (GTK_IS_MENU_ITEM(widget)) {
        gtk_menu_item_set_use_underline(GTK_MENU_ITEM(widget), mnemonic);
        gtk_menu_item_set_label(GTK_MENU_ITEM(widget), label);
    } else if (GTK_IS_TOOL_BUTTON(widget)) {
        gtk_tool_button_set_use_underline(GTK_TOOL_BUTTON(widget), mnemonic);
        gtk_tool_button_set_label(GTK_TOOL_BUTTON(widget), label);
    } else if (GTK_IS_LABEL(widget)) {
        gtk_label_set_text(GTK_LABEL(widget), label);
    }
}

void set_tooltip(GtkWidget *widget, const char *text)
{
    // GTK sets the tooltip of a tool item on what it holds, where the pointer is, hence the call
    // of its own.
    if (GTK_IS_TOOL_ITEM(widget))
        gtk_tool_item_set_tooltip_text(GTK_TOOL_ITEM(widget), text);
    else
        gtk_widget_set_tooltip_text(widget, text);
}

// Names that users give to their buttons may be long: a side bar stays as wide as it is.
constexpr int MOST_LABEL = 24;
// Counts characters, not bytes, so accents do not make a name longer: 24 is still short, 25 is
// long.
bool is_long(const char *label) { return label && g_utf8_strlen(label, -1) > MOST_LABEL; }

void shorten_label(GtkWidget *widget, gpointer)
{
    // The label of a button may lie several containers deep, beside its picture, so the search
    // goes down until it meets labels. A long one gets a fixed width and dots at its end.
    if (GTK_IS_LABEL(widget) && is_long(gtk_label_get_text(GTK_LABEL(widget)))) {
        gtk_label_set_width_chars(GTK_LABEL(widget), MOST_LABEL);
        gtk_label_set_ellipsize(GTK_LABEL(widget), PANGO_ELLIPSIZE_END);
    } else if (GTK_IS_CONTAINER(widget)) {
        gtk_container_foreach(GTK_CONTAINER(widget), shorten_label, nullptr);
    }
}

// Also a name that was cut, and what else presses the widget.
gboolean show_tooltip(GtkWidget *widget, int, int, gboolean, GtkTooltip *tooltip)
{
    const std::string &id = scr_binding_get(widget).remote_id;
    // The function that names the keys is optional and may be null.
    const std::string keys = kvn_script_remote_id_keys ? kvn_script_remote_id_keys(id) : "";
    g_autofree char *own = gtk_widget_get_tooltip_text(widget);
    const char *label = GTK_IS_BUTTON(widget) ? gtk_button_get_label(GTK_BUTTON(widget)) : nullptr;
    // The widget's own tooltip goes first, then a label that has been cut. With "Scan" and the key
    // "F5" the result is "Scan  (F5)"; without a text it is just "F5".
    const std::string text = own              ? own
                             : is_long(label) ? label
                                              : "",
                      both = text.empty() || keys.empty() ? text + keys : text + "  (" + keys + ")";
    gtk_tooltip_set_text(tooltip, both.c_str());
    // False keeps GTK from opening an empty tooltip.
    return !both.empty();
}

void set_picture(GtkWidget *widget, GtkWidget *picture)
{
    if (GTK_IS_BUTTON(widget)) {
        // The picture stands above the label.
        gtk_button_set_image(GTK_BUTTON(widget), picture);
        gtk_button_set_image_position(GTK_BUTTON(widget), GTK_POS_TOP);
    } else if (GTK_IS_IMAGE_MENU_ITEM(widget)) {
        gtk_image_menu_item_set_image(GTK_IMAGE_MENU_ITEM(widget), picture);
    } else if (GTK_IS_TOOL_BUTTON(widget)) {
        // GTK does not show an icon widget by itself, so this is done here.
        gtk_tool_button_set_icon_widget(GTK_TOOL_BUTTON(widget), picture);
        gtk_widget_show(picture);
    }
}

// The item's own picture, else its icon, else that of the signal.
GtkWidget *picture_of(const kvn_script &script, const kvn_script_item &item, const scr_binding &binding)
{
    if (const char *image = kvn_script_get_str(item, "image"))
        return kvn_script_image_new_from_file(&script, image, kvn_script_get_int(item, "image_w", 0),
                                              kvn_script_get_int(item, "image_h", -1));
    // Without properties, that is without a signal, only the item can name an icon; with neither
    // there is no picture.
    const char *icon =
        kvn_script_get_str(item, "icon", binding.properties ? binding.properties->icon : nullptr);
    return icon ? icon_get(icon) : nullptr;
}

bool may_show(const scr_binding &binding)
{
    // Two conditions have to agree: what the parameter or scr_bind_visible wants, and whether the
    // signal is active. Without a signal only the first one counts.
    return binding.visible && (!binding.properties || binding.properties->active);
}

// ---- what a widget follows ----

void update_states(GtkWidget *widget, signal_update update)
{
    const scr_binding &binding = scr_binding_get(widget);
    // Usable only if the signal, the parameter and the rights of the user all allow it. If the
    // signal says yes but permitted is false, the widget stays insensitive. The update is a copy,
    // so other widgets do not see this.
    update.sensitive = update.sensitive && binding.sensitive && binding.permitted;
    kvn_script_update_states(widget, update);
}

void update_value(GtkWidget *widget, const signal_update &update)
{
    // While its own signal is under way the user's choice stands, and an update must not switch it
    // back. A missing message or "0" means off, any other number on.
    if (!scr_binding_get(widget).sending)
        scr_binding_set_active(widget, update.message && atoi(update.message) != 0);
}

// A button that shows no picture can tell something, such as where in the job the operator is.
void update_text(GtkWidget *widget, const signal_update &update)
{
    // A button with a picture keeps its label.
    if (update.message && !gtk_button_get_image(GTK_BUTTON(widget)))
        set_label(widget, update.message, false);
}

void update_sensitive(GtkWidget *widget, const scr_binding &binding)
{
    // The signal knows more than the binding does, so it is asked first. Just when that returns
    // false do the binding's own flags decide.
    if (!kvn_script_signal_update_widget(widget, binding.signal.c_str()))
        gtk_widget_set_sensitive(widget, binding.sensitive && binding.permitted);
}

// What the scanner parameter wants that the widget follows.
void update_by_parameter(GtkWidget *widget, int kinds, const char *value)
{
    // Several kinds may come in one call, each as a bit. UPDATE_HIDE wins over UPDATE_SHOW, and
    // UPDATE_OFF over UPDATE_ON.
    scr_binding &binding = scr_binding_get(widget);
    if (kinds & UPDATE_TEXT && value && !GTK_IS_MENU_ITEM(widget))
        set_label(widget, value, false);
    if (kinds & (UPDATE_SHOW | UPDATE_HIDE)) {
        // Noted in the binding as well, so that a later "show" does not bring back what the
        // parameter has hidden.
        binding.visible = !(kinds & UPDATE_HIDE);
        gtk_widget_set_visible(widget, may_show(binding));
    }
    if (kinds & (UPDATE_ON | UPDATE_OFF)) {
        binding.sensitive = !(kinds & UPDATE_OFF);
        update_sensitive(widget, binding);
    }
    if (kinds & UPDATE_VALUE && GTK_IS_RADIO_TOOL_BUTTON(widget)) { // chosen, also when it was before
        // Setting a button that is already on would do nothing, so it is clicked instead. The
        // setting flag is not raised on either way, so scr_binding_chosen sends the signal as for
        // the user.
        if (is_on(widget))
            g_signal_emit_by_name(widget, "clicked");
        else
            g_object_set(widget, "active", TRUE, nullptr);
    }
}

// Another user may have the right, or not have it.
void follow_right(GtkWidget *widget, scr_binding &binding)
{
    // Reads the binding anew each time, because scr_bind_signal may have given the widget another
    // signal since then.
    const auto check = [widget] {
        scr_binding &now = scr_binding_get(widget);
        now.permitted = modes_check(now.signal.c_str()) != 0;
        update_sensitive(widget, now);
    };
    kvn_script_signal_follow(widget, {{"signal-script-user-changed", check}},
                             {.owner = binding.script.get()});
    // The signal only tells of a change, so the present user is checked once now.
    check();
}

void follow(GtkWidget *widget, scr_binding &binding, unsigned flags)
{
    // Signal, group and script have to be in the binding before this is called; properties are set
    // here, for those who need icon, key or type later.
    const char *name = binding.signal.c_str(), *group = binding.group.c_str();
    const void *owner = binding.script.get();
    binding.properties = &script_signal_get_properties(name);
    kvn_script_signal_add_widget(owner, widget, group, name, flags & BIND_FIXED ? 0 : UPDATE_ON,
                                 update_states);
    // A switch takes over the value of its signal, while a button takes over its text. Tools and
    // menu entries that are no switches take neither.
    if (flags & BIND_SWITCH)
        kvn_script_signal_add_widget(owner, widget, group, name, UPDATE_OFF, update_value);
    else if (GTK_IS_BUTTON(widget))
        kvn_script_signal_add_widget(owner, widget, group, name, UPDATE_TEXT, update_text);
    if (binding.properties->flags & SIGNAL_ENDS_WORK)
        window_front_always(widget);
    // Signals without a mode are open to everyone, so no right is followed for them.
    if (flags & BIND_RIGHT && modes_mode_exist(name))
        follow_right(widget, binding);
}

// A button shows that its command has to wait; who presses its key may not even see it.
gboolean tell_refusal(GtkWidget *widget, guint, gpointer)
{
    // Several widgets may have that key, and could do it by the time the message has been read.
    static std::pair<guint32, std::string> told; // the press, and its command
    // A press is known by the time of its event, together with the signal. If two widgets share a
    // key and the first is refused, the second finds the same pair and is stopped without a second
    // message, even if it has become usable meanwhile. Time 0 means that there is no event, and
    // matches nothing.
    const std::pair now(gtk_get_current_event_time(), scr_binding_get(widget).signal);
    const bool is_told = now.first && now == told;
    // A menu entry may act on its key while its menu is closed; any other widget has to be on the
    // screen.
    if (!is_told && gtk_widget_is_sensitive(widget)) // one that nobody sees leaves the key to the others
        return GTK_IS_MENU_ITEM(widget) || gtk_widget_get_mapped(widget);
    g_signal_stop_emission_by_name(widget, "can-activate-accel"); // GTK would look again
    const std::string why = is_told ? "" : kvn_script_signal_refusal(now.second.c_str());
    // Without a reason nothing is shown or remembered, so another widget with the same key may
    // still give one.
    if (!why.empty()) {
        told = now;
        clv_status_put(nullptr, why.c_str(), CLV_STATUS_TELL_INFO);
    }
    return FALSE;
}

void add_hotkey(const kvn_script &script, const kvn_script_item &item, GtkWidget *widget,
                const scr_binding &binding)
{
    // The group comes from the window that the script has built before, or from its caller.
    // Without it no key can be added.
    if (!script.accel_group)
        return;
    // True just when "hotkey_enable" is there and 0. Then key and modifier come from the item
    // alone, and a missing "key" means no hotkey; otherwise both come from the signal.
    const bool own =
        kvn_script_get_attr(item, "hotkey_enable") && !kvn_script_get_int(item, "hotkey_enable", 1);
    const unsigned key = own                  ? kvn_script_get_uint(item, "key", 0)
                         : binding.properties ? binding.properties->key
                                              : 0,
                   modifier = own                  ? kvn_script_get_uint(item, "modifier", 0)
                              : binding.properties ? binding.properties->modifier
                                                   : 0;
    constexpr unsigned alt_gr = 16; // in files; to X11 that is Num Lock
    // Also leaves without the tell_refusal handler, which is of use only to a widget with a key.
    if (!key)
        return;
    // X takes Ctrl+Alt with plus and minus of the number pad for itself. The same signs elsewhere do it, too.
    constexpr guint SIGNS[][2] = {{GDK_KEY_KP_Add, GDK_KEY_plus},
                                  {GDK_KEY_KP_Subtract, GDK_KEY_minus},
                                  {GDK_KEY_KP_Divide, GDK_KEY_slash}};
    // Bit 16 is exchanged for GDK_MOD5_MASK, the others are kept: 20 is Ctrl (4) and 16, and
    // becomes 4 + 128 = 132.
    const auto add = [&](guint its_key) {
        gtk_widget_add_accelerator(
            widget, "activate", script.accel_group, its_key,
            GdkModifierType(modifier & alt_gr ? (modifier & ~alt_gr) | GDK_MOD5_MASK : modifier),
            GTK_ACCEL_VISIBLE);
    };
    add(key);
    // The plain sign is added only together with a modifier. By itself it would be taken by the
    // window before a text field could get it.
    for (const auto &[pad, sign] : SIGNS)
        if (key == pad && modifier)
            add(sign);
    g_signal_connect(widget, "can-activate-accel", G_CALLBACK(tell_refusal), nullptr);
}

// ---- what comes from outside ----

// Presses it for a peer as the user would, and only where he could; returns the error for the peer, or
// nothing. The press itself comes a moment later: a window that it opens must not keep the peer waiting,
// which may want to close it.
std::string press(GtkWidget *widget, int code)
{
    // Answered at once, since the press below can no longer tell the peer anything.
    if (!gtk_widget_is_sensitive(widget))
        return "ERROR \"not active\" " + std::to_string(REMOTE_NOT_SET) + ";";
    // The widget may be destroyed before its turn comes; then nothing is pressed.
    gui_post(unless_gone(widget, [widget, code] {
        // Switches go first, because they are buttons or menu items as well, and a click would
        // turn them over instead of setting them. One that already has the wanted state sends
        // nothing.
        if (is_switch(widget)) {
            // Tells scr_binding_switched that the peer asked for this, so that it is not reported
            // back to it. The handler runs within g_object_set, so the flag can be lowered right
            // after.
            scr_binding_get(widget).by_remote = true;
            g_object_set(widget, "active", code == REMOTE_SET_ON, nullptr);
            scr_binding_get(widget).by_remote = false;
        } else if (GTK_IS_BUTTON(widget)) {
            gtk_button_clicked(GTK_BUTTON(widget));
        } else if (GTK_IS_MENU_ITEM(widget)) {
            gtk_menu_item_activate(GTK_MENU_ITEM(widget));
        }
    }));
    return {};
}

// ---- what the user does ----

bool setting = false; // widgets are being switched by what they follow: nothing is sent

int send(GtkWidget *widget, const char *message, signal_record record = {})
{
    scr_binding &binding = scr_binding_get(widget);
    // No signal counts as accepted, so the widget keeps its new state.
    if (binding.signal.empty())
        return 0;
    // Until the answer is there, update_value leaves the widget alone and the handlers of its
    // clicks return at once.
    binding.sending = true;
    const int result = kvn_script_signal_send({.name = binding.signal.c_str(),
                                               .message = message,
                                               .group = binding.group.c_str(),
                                               .sender = widget,
                                               .record = record});
    binding.sending = false;
    return result;
}

// The widgets that carry the bindings, the given one among them. GTK owns the list that is read
// here, so it is not freed.
std::vector<GtkWidget *> group_of(GtkWidget *radio)
{
    std::vector<GtkWidget *> group;
    if (GTK_IS_RADIO_TOOL_BUTTON(radio)) // its list has the buttons within the tool items
        for (GSList *one = gtk_radio_tool_button_get_group(GTK_RADIO_TOOL_BUTTON(radio)); one;
             one = one->next)
            group.push_back(gtk_widget_get_parent(GTK_WIDGET(one->data)));
    else
        for (GSList *one = gtk_radio_button_get_group(GTK_RADIO_BUTTON(radio)); one; one = one->next)
            group.push_back(GTK_WIDGET(one->data));
    return group;
}

} // namespace

scr_binding &scr_binding_get(GtkWidget *widget)
{
    // Also works for a widget that has never been bound, so callers need no check for null.
    auto *binding = static_cast<scr_binding *>(g_object_get_qdata(G_OBJECT(widget), binding_key()));
    if (!binding) {
        binding = new scr_binding;
        // Keeps the state at this moment, so a radio button should have joined its group before.
        binding->was_on = is_on(widget);
        // The widget owns the binding; a reference to it is valid no longer than the widget.
        g_object_set_qdata_full(G_OBJECT(widget), binding_key(), binding,
                                [](gpointer gone) { delete static_cast<scr_binding *>(gone); });
        // gtk_widget_show_all on a window also reaches widgets that are to stay hidden. They hide
        // themselves again here.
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
    // The script lives at least as long as the binding, which follow relies on when it names the
    // script as the owner.
    binding.script = script.shared_from_this();
    binding.signal = kvn_script_get_str(item, "signal", "");
    // Without BIND_GROUP the group stays as it is, and that is empty for a new binding.
    if (flags & BIND_GROUP)
        binding.group = kvn_script_get_str(item, "signal_group", script.name.c_str());
    binding.message = kvn_script_get_str(item, "msg", "");
    binding.program = kvn_script_get_str(item, "signal_prg", "");
    // After the group and the signal, which it registers, and before the picture and the hotkey,
    // which use the properties that it finds.
    if (!binding.signal.empty())
        follow(widget, binding, flags);
    binding.stays_on =
        kvn_script_get_int(item, "radio", 0) || (binding.properties && binding.properties->typ == 3);

    // What the item does not name is left alone, such as the label that the builder has given.
    if (const char *label = kvn_script_get_str(item, "label"))
        set_label(widget, label, true);
    if (const char *tooltip = kvn_script_get_str(item, "tooltip"))
        set_tooltip(widget, tooltip);
    if (!(flags & BIND_NO_PICTURE))
        if (GtkWidget *picture = picture_of(script, item, binding))
            set_picture(widget, picture);

    if (const char *id = kvn_script_get_str(item, "remote_id")) {
        // Before the tooltip is connected, since show_tooltip looks up the keys by this name.
        binding.remote_id = id;
        kvn_script_remote_id_add(id, widget);
        if (GTK_IS_BUTTON(widget))
            shorten_label(widget, nullptr);
        // GTK asks with "query-tooltip" only where this is set, and an item without "tooltip"
        // would not have it.
        gtk_widget_set_has_tooltip(widget, TRUE);
        g_signal_connect(widget, "query-tooltip", G_CALLBACK(show_tooltip), nullptr);
    }
    // The parameter calls this with what it wants of the widget; group and name say which
    // parameter it is.
    if (const char *id = kvn_script_get_str(item, "update_list_id"))
        kvn_script_update_id_add(
            script, binding.group.c_str(), id, widget,
            [widget](int kinds, const char *value) { update_by_parameter(widget, kinds, value); });
    // Tool items get neither a remote name nor a hotkey here, whatever flags they come with.
    if (flags & (BIND_PRESS | BIND_SWITCH) && !GTK_IS_TOOL_ITEM(widget)) {
        if (const char *remote = kvn_script_get_str(item, "remote"))
            scr_bind_remote(widget, remote, flags);
        add_hotkey(script, item, widget, binding);
    }
}

void scr_bind_signal(GtkWidget *widget, const char *signal, const char *message, unsigned flags)
{
    scr_binding &binding = scr_binding_get(widget);
    // The widget has to leave the old signal while its name is still known; else updates of both
    // would reach it.
    if (!binding.signal.empty())
        kvn_script_signal_rem_widget(widget, binding.signal.c_str());
    binding.signal = signal ? signal : "";
    binding.message = message ? message : "";
    // follow sets them again. With an empty signal there are none, and the old ones would still
    // decide about showing the widget.
    binding.properties = nullptr;
    // Script and group are those of the earlier scr_bind; only signal and message change.
    if (!binding.signal.empty())
        follow(widget, binding, flags);
    binding.stays_on = binding.properties && binding.properties->typ == 3;
}

void scr_bind_remote(GtkWidget *widget, const char *name, unsigned flags)
{
    scr_binding &binding = scr_binding_get(widget);
    // The handler is connected only when a first name comes; a change of name takes the old
    // registration away itself. After an empty name the next one connects it again.
    if (binding.remote.empty()) // it had none
        on_signal(widget, "destroy", [widget] { kvn_remote_ctrl_rem_obj_all(widget); });
    else
        kvn_remote_ctrl_rem_obj_all(widget);
    binding.remote = name ? name : "";
    // A null or empty name just ends the remote control.
    if (binding.remote.empty())
        return;
    remote_ctrl_obj object;
    object.id = name;
    object.kind = flags & BIND_SWITCH ? REMOTE_TOGGLE : REMOTE_BUTTON;
    object.object = widget;
    // The peer gets the text of press as its answer: empty if the press was accepted, else the
    // error.
    object.set = [widget](int code, const char *) { return press(widget, code); };
    kvn_remote_ctrl_add_obj(std::move(object));
}

void scr_bind_visible(GtkWidget *widget, bool visible)
{
    // True only lifts the ban and does not show the widget; false also hides it at once, and the
    // "show" handler keeps it hidden.
    scr_binding_get(widget).visible = visible;
    if (!visible)
        gtk_widget_hide(widget);
}

void scr_binding_pressed(GtkWidget *widget)
{
    const scr_binding &binding = scr_binding_get(widget);
    // A program goes before the signal, which is then not sent. An empty message is sent as null,
    // so that handlers can tell it from a text.
    if (!binding.program.empty())
        signal_program_run(binding.program.c_str());
    else
        send(widget, binding.message.empty() ? nullptr : binding.message.c_str());
}

void scr_binding_switched(GtkWidget *widget)
{
    const scr_binding &binding = scr_binding_get(widget);
    // Leaves if the program did the switching, if this comes from within its own signal, or if
    // there is nothing to send.
    if (setting || binding.sending || binding.signal.empty())
        return;
    // Such a widget cannot be switched off by a click: it goes back on, and "1" is sent each time.
    if (binding.stays_on)
        scr_binding_set_active(widget, true);
    // by_remote tells whether the peer itself has asked; then it need not be told again.
    const bool on = is_on(widget), tell_peer = !binding.remote.empty() && !binding.by_remote;
    // A refusal turns it back. The user switches it on, "1" is sent and refused, and it goes off
    // again without sending a "0", because setting is raised.
    if (send(widget, on ? "1" : "0") != 0 && !binding.stays_on)
        return scr_binding_set_active(widget, !on);
    // Reached only when the signal was accepted, so the peer hears just of states that hold.
    if (tell_peer && !binding.stays_on) {
        std::string text = "set toggle";
        lex_write_strh(text, binding.remote);
        remote_send(text + (on ? " on;" : " off;"));
    }
}

void scr_binding_chosen(GtkWidget *radio)
{
    scr_binding &binding = scr_binding_get(radio);
    // Runs for the button that goes on and for the one that goes off. It also goes along as the
    // record of the signal.
    int on = is_on(radio);
    // When the program chooses, the state is only noted, so that a later refusal returns to this
    // one.
    if (setting)
        binding.was_on = on;
    // One that a refusal has switched off again has nothing to say.
    if (setting || binding.sending || (!on && !binding.was_on))
        return;
    int result = 0;
    // Without a message both sides speak: the old button sends "0", the new one "1".
    if (binding.message.empty())
        result = send(radio, on ? "1" : "0", &on);
    else if (on) // with a message, only the one that is on speaks
        result = send(radio, binding.message.c_str(), &on);
    if (!gtk_widget_get_parent(radio)) // a handler has closed its window
        return;

    // Fetched only now, after it is known that the buttons still have a parent.
    const std::vector<GtkWidget *> group = group_of(radio);
    if (result != 0) {
        // was_on changes only after success, so it still names the button from before. If A was on
        // and B is refused, A is found here and switched on again, which puts B off.
        for (GtkWidget *before : group)
            if (scr_binding_get(before).was_on) {
                scr_binding_set_active(before, true);
                break;
            }
    } else if (on) {
        // Accepted: from now on this is the one to return to, and the others are cleared.
        for (GtkWidget *other : group)
            scr_binding_get(other).was_on = other == radio;
    }
}

void scr_binding_set_active(GtkWidget *widget, bool on)
{
    // The former value is put back rather than false, because one call may happen within another,
    // whose remaining clicks must not send anything either.
    const bool before = std::exchange(setting, true);
    // The widget has to be a switch: others have no "active" property. Its handlers run within
    // this call, while the flag is raised.
    g_object_set(widget, "active", on, nullptr);
    setting = before;
}
