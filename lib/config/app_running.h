#pragma once

#include <functional>
#include <string>

// Every program with a window runs once for each user. The first one listens under its window name, such as
// "ClvKorvane"; a second start asks it to come to the front, and ends. Other programs send it command texts
// the same way: "signal-kvn-single-scan" sends that signal, "signal-x a=1&b=2" one with a message.

// True when another instance runs; `raise` brings it to the front. Else this program listens from now on,
// served by the default GLib main context.
bool app_running(const char *name, bool raise);
// The main window is there: `raise` brings it to the front. From now on a signal that asks the program to
// end, such as at the end of the session, sends "signal-kvn-exit" with "quick". A program that listens under
// two names can have a window for the second.
void app_running_set_raise(std::function<void()> raise, const char *name = "");

// Hands a command text to the program with that window name, and waits until it has run: 0. 1: its window is
// not there yet. 2: nothing takes the command now. -1: no such program, or it ended first.
int app_command_send(const char *name, const std::string &text);

// Runs a command text here, as if it had come from outside. False: as 2 above.
bool app_command(const std::string &text);
