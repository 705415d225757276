#pragma once

#include <gtk/gtk.h>

// The table of rights (user-windows/clv_modes.h) in a dialog of its own, which ends with 0 when it was saved.
GtkWidget *clv_modes_dialog_new();
bool clv_modes_dialog_set_modes_file(GtkWidget *dialog, const char *file);
