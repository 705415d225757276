#pragma once

#include "commands/signal_hook.h"
#include "foundation/min_lex.h"

#include <gtk/gtk.h>

#include <functional>
#include <string>
#include <typeinfo>

// Every command and event of the programs is a named signal, such as "signal-kvn-single-scan", with a text of
// pairs such as "file=a&side=1". This is what is sent, and what a handler gets. How a window listens is in
// signal_command.h, the bus itself in script_signal.h.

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
// Why one who listens to this signal would refuse it now, for the user; empty: nobody would. `origin`: a
// command of a hotkey program or a script runs beside its own.
std::string kvn_script_signal_refusal(const char *name, int origin = SIGNAL_FROM_PROGRAM);

// Messages are read with script_signal_call::read and written with drx_encode_querry_fmt_strdup
// (scanner/drx_encode.h). Scanner parameters have other separators:
// "dpi:300+duplex:on" is "dpi=300&duplex=on".
std::string signal_msg_to_drx_par_str(const char *message);
bool script_signal_check_on_off(const char *message); // "1", "on", "state=on"
