#include "script/signal_widgets.h"

#include "commands/activity.h"
#include "config/global_prop.h"
#include "dialog/widget_class.h"
#include "platform/gui_call.h"
#include "script/script_record.h"
#include "script/signal_entries.h"
#include "script/signal_properties.h"

#include <algorithm>
#include <utility>

namespace
{

const char *text_or_empty(const char *text) { return text ? text : ""; }

void update_widget(const signal_entry &signal, const signal_follower &attached, int kinds,
                   const char *message)
{
    const signal_update update{kinds, message, *signal.properties, signal.sensitive};
    const widget_hold held = hold_widget(attached.widget); // GTK works on it when the update has ended it
    if (attached.update)
        attached.update(attached.widget, update);
    else if (kinds & UPDATE_ON)
        kvn_script_update_states(attached.widget, update);
}

// Calls `act` with each attachment and the entry that has it now. It may end widgets, and attach others: each
// is looked up again before its turn.
template <class Act>
void each_widget(const signal_entry &signal, Act act)
{
    const std::string name = signal.name;
    for (const signal_follower &attached : std::vector(signal.widgets))
        if (const signal_entry *now = signal_bus.find(name, [&](const signal_entry &other) {
                return std::ranges::any_of(other.widgets, [&](const signal_follower &its) {
                    return its.widget == attached.widget && its.kinds == attached.kinds;
                });
            }))
            act(*now, attached);
}

} // namespace

void signal_update_widgets(const signal_entry &signal, int kinds, const char *message,
                           const GtkWidget *source)
{
    each_widget(signal, [&](const signal_entry &now, const signal_follower &attached) {
        if (attached.widget != source && attached.kinds & kinds)
            update_widget(now, attached, kinds, message);
    });
}

void signal_set_sensitive(std::string group, const std::string &name, bool on)
{
    signal_bus.each(name, [&](signal_entry &signal) {
        if (signal.group != group && !(signal.properties->flags & SIGNAL_SINGLE))
            return;
        signal.sensitive = on;
        signal_update_widgets(signal, UPDATE_ON);
    });
}

void kvn_script_signal_add_widget(const void *owner, GtkWidget *widget, const char *group, const char *name,
                                  int kinds, kvn_script_signal_update_func update)
{
    kvn_script_signal_init();
    if (!name || !*name)
        return;
    signal_entry *signal = signal_bus.find(name, [&](const signal_entry &each) {
        return each.properties->flags & SIGNAL_SINGLE || each.group == text_or_empty(group);
    });
    if (!signal) {
        signal = &signal_bus.add(text_or_empty(group), name, script_signal_get_properties(name));
        signal->owner = owner;
        signal->sensitive = false; // until somebody listens
    }
    for (const signal_follower &attached : signal->widgets)
        if (attached.widget == widget && attached.kinds == kinds)
            return;
    const signal_follower added{widget, kinds, std::move(update)};
    signal->widgets.push_back(added);

    kvn_script_signal_end_with(widget);
    if (kinds & UPDATE_ON)
        update_widget(*signal, added, UPDATE_ON, nullptr);
}

void kvn_script_signal_rem_widget(GtkWidget *widget, const char *name)
{
    signal_bus.each([&](signal_entry &signal) {
        if (name && signal.name != name)
            return;
        std::erase_if(signal.widgets,
                      [&](const signal_follower &attached) { return attached.widget == widget; });
        if (signal.widgets.empty() && !signal.handler)
            signal_bus.remove(signal);
    });
}

bool kvn_script_signal_update_widget(GtkWidget *widget, const char *name)
{
    bool follows = false;
    signal_bus.each(name, [&](const signal_entry &signal) {
        for (const signal_follower &attached : std::vector(signal.widgets))
            if (!follows && attached.widget == widget && attached.kinds & UPDATE_ON) {
                follows = true;
                update_widget(signal, attached, UPDATE_ON, nullptr);
            }
    });
    return follows;
}

// A button that cannot be used does not hear that the pointer leaves it. Later it would look as if it was on.
static void let_pointer_leave(GtkWidget *widget)
{
    GtkWidget *const button = GTK_IS_TOOL_ITEM(widget) ? gtk_bin_get_child(GTK_BIN(widget)) : widget;
    if (!GTK_IS_BUTTON(button) || !gtk_widget_get_realized(button))
        return;
    int x = 0, y = 0;
    gtk_widget_get_pointer(button, &x, &y);
    GtkAllocation place = {};
    gtk_widget_get_allocation(button, &place);
    if (x < 0 || y < 0 || x >= place.width || y >= place.height)
        gtk_button_leave(GTK_BUTTON(button));
}

// GTK takes the keyboard from what can't be used for a moment. It comes back: the next scan is one more
// Return on the same button.
static void set_sensitive_keep_focus(GtkWidget *widget, bool on)
{
    static const GQuark left =
        g_quark_from_static_string("kvn-focus-left"); // only compared, it may have gone
    GtkWidget *const top = gtk_widget_get_toplevel(widget);
    GtkWidget *const focus = GTK_IS_WINDOW(top) ? gtk_window_get_focus(GTK_WINDOW(top)) : nullptr;
    if (!on && focus && (focus == widget || gtk_widget_is_ancestor(focus, widget)))
        g_object_set_qdata(G_OBJECT(top), left, widget);
    const bool comes_back = on && !gtk_widget_get_sensitive(widget);
    gtk_widget_set_sensitive(widget, on);
    if (comes_back)
        let_pointer_leave(widget);
    if (!on || g_object_get_qdata(G_OBJECT(top), left) != widget)
        return;
    g_object_set_qdata(G_OBJECT(top), left, nullptr);
    if (!focus)
        gtk_widget_child_focus(widget, GTK_DIR_TAB_FORWARD);
}

void kvn_script_update_states(GtkWidget *widget, const signal_update &update)
{
    const bool while_recording = update.properties.flags & (SIGNAL_RECORD | SIGNAL_RECORD_KEY);
    const bool has_work = !(update.properties.flags & SIGNAL_ENDS_WORK) || activities();
    set_sensitive_keep_focus(widget, update.sensitive && has_work &&
                                         (update.properties.states & kvn_script_signal_get_current_state()) &&
                                         (while_recording || !kvn_script_signal_get_record()));
}

bool kvn_script_signal_update(GtkWidget *source, const char *name, int kinds, const char *message)
{
    bool known = false;
    signal_bus.each(text_or_empty(name), [&](signal_entry &signal) {
        known = true;
        if (signal.sensitive)
            signal_update_widgets(signal, kinds, message, source);
    });
    return known;
}

void kvn_script_signal_set_sensitive(const char *group, const char *name, bool on)
{
    gui_call([&] {
        if (!global_prop.exiting)
            signal_set_sensitive(text_or_empty(group), text_or_empty(name), on);
    });
}

void kvn_script_signal_update_sensitive(const char *name)
{
    const std::string wanted = text_or_empty(name);
    signal_bus.each([&](signal_entry &signal) {
        if (!signal.widgets.empty() && (wanted.empty() || signal.name == wanted))
            signal_update_widgets(signal, UPDATE_ON);
    });
}

void kvn_script_signal_update_active(const char *name)
{
    const std::string wanted = text_or_empty(name);
    signal_bus.each([&](const signal_entry &signal) {
        if (wanted.empty() || signal.name == wanted)
            each_widget(signal, [](const signal_entry &now, const signal_follower &attached) {
                (now.properties->active ? gtk_widget_show : gtk_widget_hide)(attached.widget);
            });
    });
}
