#pragma once

#include <gtk/gtk.h>

// Drives the signal bus by hand, for developers: a button for each signal, and the states that decide which
// of them may be sent. Shown, not run: it stands beside the other windows.
GtkWidget *clv_script_signal_test_new();
