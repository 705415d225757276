#pragma once

#include "dialog/clv_dialog.h"

// Turns the page of a view by quarters, or by any angle. Waits while a scan runs.

GType clv_rot_dialog_get_type();

GtkWidget *clv_rot_dialog_new();
void clv_rot_dialog_set_view(GtkWidget *dialog, GtkWidget *view); // a ClvView
