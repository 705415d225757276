#pragma once

#include <functional>
#include <string>

// Every program with a window runs once for each user. The first one listens under its window name, such as
// "ClvKorvane"; a second start asks it to come to the front, and ends. Other programs send it command texts
// the same way: "signal-kvn-single-scan" sends that signal, "signal-x a=1&b=2" one with a message.

// True when another instance runs; `raise` brings it to the front. Else this program listens from now on,
// served by the default GLib main context.
bool app_running(const char *name, bool raise);
void app_running_end(); // the next start need not wait for what this program still does
// The main window is there: `raise` brings it to the front. From now on a signal that asks the program to
// end, such as at the end of the session, sends "signal-kvn-exit" with "quick". A program that listens under
// two names can have a window for the second.
void app_running_set_raise(std::function<void()> raise, const char *name = "");

// Hands a command text to the program with that window name, and waits until it has run.
enum app_command_result {
    COMMAND_DONE = 0,
    COMMAND_NO_WINDOW = 1,   // not yet
    COMMAND_NOT_HEARD = 2,   // nothing takes it now
    COMMAND_FAILED = 3,      // or was refused, or given up by the user; `why` is what he was told
    COMMAND_NO_PROGRAM = -1, // or it ended first
};
int app_command_send(const char *name, const std::string &text, std::string *why = nullptr);

// ---- for who carries out such a command ----

// The process that has sent it, and waits for it. 0: what runs now does not come from another program.
int app_command_sender();
// For what goes on behind the handler: the sender waits until this is called with what has gone wrong, or
// with nothing. Null: nobody waits.
std::function<void(const std::string &error)> app_command_end();
