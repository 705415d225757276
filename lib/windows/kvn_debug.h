#pragma once

#include <gtk/gtk.h>

// What support staff reach through the signal "signal-debug-cmd" with a message such as "cmd=signal-list":
// lists and reports, written into the log directory.
void common_debug_init(GtkWidget *toplevel); // gone with that window

// Asks where to save the logs for support, and saves them. `note` becomes the last line; null: the user did
// it.
void kvn_debug_save_log_files(GtkWidget *parent, const char *log_file, const char *note);
// For kvn_start_options: the logs of a run that crashed, before the new run replaces them.
void kvn_debug_save_crash_log(const char *log_variable);

// Shows a text in the debug window, from any thread.
[[gnu::format(printf, 1, 2)]] void kvn_debug_printf_msg(const char *format, ...);
