#pragma once

#include "dialog/widget_class.h"

// A panel for developers of scanner dialogs: fetches a dialog that the scanner simulates, shows it, and sends
// back what is changed in it.

GType clv_sim_get_type();

GtkWidget *clv_sim_new();
void clv_sim_set_host(GtkWidget *sim, const char *host, const char *proxy); // null: none
void clv_sim_set_signal_group(GtkWidget *sim, const char *group); // in which it hears "signal-sim-set"
