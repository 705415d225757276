#pragma once

#include <gtk/gtk.h>

#include <functional>

// Widgets that follow a signal: they can be used while somebody listens and it may be sent, and some show its
// value.

struct signal_properties;

enum signal_update_kind {
    UPDATE_OFF = 1, // for a widget that shows a value: the message is the new one
    UPDATE_ON = 2,  // sensitivity, by the signal's states and its own switch
    UPDATE_HIDE = 4,
    UPDATE_SHOW = 8,
    UPDATE_TEXT = 16,
    UPDATE_VALUE = 32,
};
struct signal_update {
    int kinds;
    const char *message; // null: none
    const signal_properties &properties;
    bool sensitive; // the signal's own switch
};
using kvn_script_signal_update_func = std::function<void(GtkWidget *widget, const signal_update &update)>;

// Without a function the widget's sensitivity follows the signal. Gone with the widget.
void kvn_script_signal_add_widget(const void *owner, GtkWidget *widget, const char *group, const char *name,
                                  int kinds, kvn_script_signal_update_func update = {});
void kvn_script_signal_rem_widget(GtkWidget *widget, const char *name);
// Something of its own changed: its sensitivity again. False: it does not follow that signal's.
bool kvn_script_signal_update_widget(GtkWidget *widget, const char *name);
void kvn_script_update_states(GtkWidget *widget, const signal_update &update); // the usual rule

// Tells the widgets of a signal, but not `source`. False: there is no such signal.
bool kvn_script_signal_update(GtkWidget *source, const char *name, int kinds, const char *message);
void kvn_script_signal_set_sensitive(const char *group, const char *name, bool on); // from any thread
void kvn_script_signal_update_sensitive(const char *name = nullptr);                // null: of every signal
void kvn_script_signal_update_active(const char *name = nullptr);                   // null: of every signal
