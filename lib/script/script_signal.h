#pragma once

#include "config/signal_hook.h"
#include "foundation/min_lex.h"

#include <gtk/gtk.h>

#include <cstdio>
#include <functional>
#include <string>
#include <typeinfo>
#include <vector>

// The signal bus: every command and event of the programs is a named signal, such as
// "signal-kvn-single-scan", with a text of pairs such as "file=a&side=1". Code registers handlers for a name;
// widgets attach themselves and follow its state; buttons, keys, scripts, other programs and the network
// send.
//
// The bus lives on the GUI thread. Sends and state changes from other threads are handed over and waited for.
// A handler may do everything: open a dialog, send, register, remove.

// A record that goes with a signal inside the program; who takes it out must name its type.
class signal_record
{
public:
    signal_record() = default;
    template <class T>
    signal_record(T *record) : type_(&typeid(T)), record_(record)
    {
    } // not owned
    template <class T>
    T *get() const // null: none, or another type
    {
        return type_ && *type_ == typeid(T) ? static_cast<T *>(record_) : nullptr;
    }

private:
    const std::type_info *type_ = nullptr;
    void *record_ = nullptr;
};

// One send. Without a group only handlers without one hear it; with an owner only those it registered.
struct script_signal {
    const char *name;
    const char *message = nullptr;
    const char *group = nullptr;
    const void *owner = nullptr;
    GtkWidget *sender = nullptr;
    signal_record record = {};
    std::string *result = nullptr; // where a handler may leave a text for a script
    int origin = SIGNAL_FROM_PROGRAM;
    bool is_frequent = false; // with each movement of the mouse, or from widget to widget: is not in the log
};

// What a handler returns when the user himself gave the command up: he needs no message.
inline constexpr int SIGNAL_GIVEN_UP = 2;

// What a handler gets: the send, and what it was registered with.
struct script_signal_call : script_signal {
    // The message's pairs, "%20" as the blank it stands for; see min_lex_split_msg_get_ext.
    bool read(std::initializer_list<msg_request> requests) const
    {
        return min_lex_split_msg_get_ext(message, '&', '=', requests);
    }

    const void *handler_owner;
    void *object;
    bool from_thread = false; // its sender waits on another one than the GUI's
    unsigned own = 0;         // of activity_kind: the program or script whose command it is
};
using kvn_script_signal_func = std::function<int(const script_signal_call &call)>; // 0: done

// From any thread. The last handler's result; 0 when nobody listens; 1 when somebody has refused it now.
int kvn_script_signal_send(const script_signal &signal);
int kvn_script_signal_send(const char *name, const char *message = nullptr);

struct signal_properties;

// When a handler may be called.
struct signal_moment {
    unsigned beside = ~0u; // of activity_kind: what may run then
    std::function<void(const char *why)> refuse = {};
};
// Why one who listens to this signal would refuse it now, for the user; empty: nobody would. `origin`: a
// command of a hotkey program or a script runs beside its own.
std::string kvn_script_signal_refusal(const char *name, int origin = SIGNAL_FROM_PROGRAM);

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

// ---- widgets that follow a signal ----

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

// ---- texts ----

// Messages are read with script_signal_call::read and written with drx_encode_querry_fmt_strdup
// (scanner/drx_encode.h). Scanner parameters have other separators:
// "dpi:300+duplex:on" is "dpi=300&duplex=on".
std::string signal_msg_to_drx_par_str(const char *message);
bool script_signal_check_on_off(const char *message);           // "1", "on", "state=on"
std::string kvn_script_get_signal_group_id(const char *prefix); // never the same twice

void kvn_script_signal_init();   // the built-in signals; the first registration does it too
void kvn_script_signal_deinit(); // all of it
void kvn_script_print_signals(FILE *file);
