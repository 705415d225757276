#pragma once

#include <gtk/gtk.h>

// Dialogs for what all jobs and programs of an installation share. Each is run with clv_dialog_run, which
// gives 0 after Save.

GtkWidget *clv_global_symbols_new(); // the paths of the outside tools
GtkWidget *clv_global_vars_new();    // company, person, address, station: for naming scripts
