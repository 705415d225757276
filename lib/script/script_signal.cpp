#include "script/script_signal.h"

#include "config/global_prop.h"
#include "foundation/app_stop.h"
#include "foundation/log.h"
#include "script/script_record.h"
#include "script/signal_command.h"
#include "script/signal_entries.h"
#include "script/signal_program.h"
#include "script/signal_properties.h"

#include <utility>

namespace
{

bool ready = false;

const char *text_or_empty(const char *text) { return text ? text : ""; }

// The handler of an entry has gone. Its widgets follow another one of that name, or wait.
void leave(signal_entry &left)
{
    const auto ended = std::exchange(left.handler, nullptr); // what it holds may end with it, and say so here
    left.object = nullptr;
    if (left.widgets.empty())
        return signal_bus.remove(left);
    if (signal_entry *const other = signal_bus.find(
            left.name, [&](const signal_entry &each) { return each.handler && each.group == left.group; })) {
        other->widgets.insert(other->widgets.end(), left.widgets.begin(), left.widgets.end());
        signal_bus.remove(left);
        return signal_update_widgets(*other, UPDATE_ON);
    }
    left.sensitive = false;
    if (!global_prop.exiting)
        signal_update_widgets(left, UPDATE_ON);
}

void print_added(const script_signal_call &call)
{
    std::string wanted;
    call.read({msg_request::str("signal", wanted)});
    signal_bus.each([&](const signal_entry &signal) {
        if (wanted.empty() || wanted == signal.name)
            printf(">%-16s<>%-32s< %p\n", signal.group.c_str(), signal.name.c_str(), signal.object);
    });
}

} // namespace

int kvn_script_signal_add(const void *owner, void *object, const char *group, const char *name,
                          kvn_script_signal_func handler, const signal_properties *properties,
                          signal_moment moment)
{
    kvn_script_signal_init();
    if (!name || !*name) {
        LogPrint(LOG_TIME, "A handler without a signal is not added\n");
        return 1;
    }
    const signal_properties &row = script_signal_add_properties(name, properties);
    signal_entry *signal = signal_bus.find(name, [&](const signal_entry &each) {
        return each.properties->flags & SIGNAL_SINGLE ||
               (each.group == text_or_empty(group) &&
                (!each.handler || each.object == object)); // none is one, too: that of the programs
    });
    if (signal && signal->handler) {
        if (!(row.flags & SIGNAL_SINGLE)) // of that, the first window has the handler, the others need none
            LogPrint(LOG_TIME, "Signal >%s< has that handler already\n", name);
        return 1;
    }
    if (!signal)
        signal = &signal_bus.add(text_or_empty(group), name, row);
    signal->group = text_or_empty(group); // of a signal with one handler, widgets of any group wait
    signal->owner = owner;
    signal->object = object;
    signal->handler = std::make_shared<const kvn_script_signal_func>(std::move(handler));
    signal->moment = std::move(moment);
    signal_set_sensitive(signal->group, name, true);
    return 0;
}

void kvn_script_signal_rem(void *object, const char *name)
{
    signal_bus.each([&](signal_entry &signal) {
        if (signal.handler && signal.object == object && signal.name == text_or_empty(name))
            leave(signal);
    });
}

void kvn_script_signal_rem_obj(void *object)
{
    if (!object) // the handlers of the programs themselves have none
        return;
    signal_bus.each([&](signal_entry &signal) {
        std::erase_if(signal.widgets,
                      [&](const signal_follower &attached) { return attached.widget == object; });
        if ((signal.handler && signal.object == object) || (!signal.handler && signal.widgets.empty()))
            leave(signal);
    });
}

void kvn_script_signal_end_with(GtkWidget *widget)
{
    static const GQuark ends = g_quark_from_static_string("kvn-script-signal");
    if (g_object_get_qdata(G_OBJECT(widget), ends))
        return;
    g_object_set_qdata(G_OBJECT(widget), ends, widget);
    g_signal_connect(widget, "destroy", G_CALLBACK(+[](GtkWidget *gone) { kvn_script_signal_rem_obj(gone); }),
                     nullptr);
}

std::string kvn_script_get_signal_group_id(const char *prefix)
{
    static unsigned number = 0;
    char id[16];
    snprintf(id, sizeof id, "-%04x", number++);
    return std::string(prefix ? prefix : "pre-") + id;
}

void kvn_script_signal_init()
{
    if (ready)
        return;
    ready = true;
    signal_hook_set(signal_call_hooks());

    const auto done = [] {};
    kvn_script_signal_follow(
        nullptr, {{"signal-state-ready-viewer", done},
                  {"signal-state-job-ready-viewer", done},
                  {"signal-state-none-ready-viewer", done},
                  {"signal-prg-vr-before-scan", done},
                  {"signal-prg-vr-after-scan", done},
                  {"signal-script-change-state",
                   [](const auto &call) { kvn_script_change_state(call.handler_owner, call.message); }},
                  {"signal-stop",
                   [] {
                       signal_program_stop();
                       app_stop_set();
                   }},
                  {"signal-script-print-added-signals", print_added}});
    script_record_init();
    script_state_init();
}

void kvn_script_signal_deinit()
{
    signal_hook_set({});
    signal_bus.clear();
    ready = false;
}

void kvn_script_print_signals(FILE *file)
{
    signal_bus.each([&](const signal_entry &signal) {
        fprintf(file, "signal: %-48s%s\n", signal.name.c_str(), signal.handler ? "" : "nobody listens");
    });
}
