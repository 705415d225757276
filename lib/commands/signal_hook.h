#pragma once

#include <functional>

// Commands travel as named signals. The bus that carries them belongs to the windows; code without windows
// hands it a signal here. Any thread may send; the call returns when the handlers have run.

enum signal_origin {
    SIGNAL_FROM_PROGRAM = 0,
    SIGNAL_FROM_OUTSIDE = 1, // command texts, the test player
    SIGNAL_FROM_SCRIPT = 3,  // the embedded API
    SIGNAL_FROM_HOTKEY = 5,  // a hotkey program, which a step that was refused interrupts
    SIGNAL_NO_WAIT = 0x20,   // added to one of the above: return at once
};

// `message` is null or pairs such as "file=a&side=1". The result is the last handler's; 0 when nobody
// listens.
int signal_hook_send(const char *signal, const char *message, int origin);
bool signal_hook_hears(const char *signal); // somebody listens now
// Whether this command, which another program sends, waits until what runs has ended by itself. Null: it
// presses a button.
bool signal_hook_has_to_wait(const char *signal);
// The remote entry of a layout script.
enum signal_remote_result { REMOTE_NOT_PRESSED, REMOTE_PRESSED, REMOTE_FAILED };
signal_remote_result signal_hook_script_remote(const char *name, const char *message);

struct signal_hooks {
    std::function<int(const char *signal, const char *message, int origin)> send;
    std::function<signal_remote_result(const char *name, const char *message)> script_remote;
    std::function<bool(const char *signal)> hears = nullptr, has_to_wait = nullptr;
};
void signal_hook_set(signal_hooks hooks); // the bus does, once
