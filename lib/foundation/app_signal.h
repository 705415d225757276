#pragma once

#include <functional>
#include <stop_token>

// What a signal does that asks the program to end (SIGTERM, SIGINT, SIGHUP). One of these for each program.

// It is an app_stop_set, so that loops can leave no half files behind. Called once, before any thread is
// started. The token is one that such a stop reaches.
std::stop_token app_stop_on_signal();
// From now on the program only waits for others, and the next signal ends it at once. On the main thread.
void app_next_signal_ends();

// For small tools, which the signal ends as if they did not know it; but first their temporary files go:
// those of replace_file, and what `clean` removes. Called once, before any thread is started.
void app_clean_on_signal(std::function<void()> clean = nullptr);

// For programs with windows: it calls `end`, of the last such call, on the thread that serves the default
// GLib main context.
void app_end_on_signal(std::function<void()> end);
