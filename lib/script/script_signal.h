#pragma once

#include "script/signal_call.h"

#include <cstdio>
#include <functional>
#include <string>

// The signal bus: code registers handlers for a name, and hears whoever sends it (signal_call.h). Widgets
// attach themselves and follow its state (signal_widgets.h).
//
// The bus lives on the GUI thread. Sends and state changes from other threads are handed over and waited for.
// A handler may do everything: open a dialog, send, register, remove.

struct signal_properties;

// When a handler may be called.
struct signal_moment {
    unsigned beside = ~0u; // of activity_kind: what may run then
    std::function<void(const char *why)> refuse = {};
};

// Windows and widgets register their commands as a table: signal_command.h.
// `owner` is the script or window that registers; `object` is what the handler acts on, whose registrations
// go with it (kvn_script_signal_rem_obj on "destroy"). 1: there is one already; without an object, anybody's
// of that name and group.
int kvn_script_signal_add(const void *owner, void *object, const char *group, const char *name,
                          kvn_script_signal_func handler, const signal_properties *properties = nullptr,
                          signal_moment moment = {});
void kvn_script_signal_rem(void *object, const char *name);
void kvn_script_signal_rem_obj(void *object);       // handlers and attached widgets
void kvn_script_signal_end_with(GtkWidget *widget); // what it has on the bus goes with it

std::string kvn_script_get_signal_group_id(const char *prefix); // never the same twice

void kvn_script_signal_init();   // the built-in signals; the first registration does it too
void kvn_script_signal_deinit(); // all of it
void kvn_script_print_signals(FILE *file);
