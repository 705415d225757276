#pragma once

#include "hotkeys/signal_hotkey.h"

#include <functional>

// Runs hotkey programs, one at a time, on a thread of their own, and every step on the GUI thread. While a
// scan runs or the pages of a job are changed or loaded, a program waits. ACTIVE_HOTKEY tells that there is
// one.
//
// A program that is stopped goes on behind the next "catch" whose "try" it is in, once what was stopped has
// ended; behind that it steps over every other "try".

// Stops what runs; the new program starts once that has ended. 0: started; 1: it is null, since it did not
// compile, which the user is told.
int signal_hotkey_thread_start(signal_hotkey_ptr program);
// Asks for it and returns at once: the stop often comes out of a step of the program itself.
void signal_hotkey_set_stop();
unsigned signal_hotkey_stops(); // how often: also a scan that fails does it
void signal_hotkey_wait();      // until none runs; not for the GUI thread

int signal_hotkey_execute_str(const char *text);
int signal_hotkey_execute_file(const char *path); // 1, and told, too: it cannot be read

// What the running program says of being interrupted: 1 it may be, 0 it may not, -1 nothing.
int signal_hotkey_get_interuptable();

// Buttons with a program run it from now on. `pause` shows a text and waits for the user; null: nobody can.
void signal_hotkey_thread_init(std::function<void(const char *text)> pause);
