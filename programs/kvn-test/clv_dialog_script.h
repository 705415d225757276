#pragma once

#include "dialog/clv_dialog.h"

// A dialog with one item of a layout script, and OK and Cancel. A script that does not load shows its error.

GtkWidget *clv_dialog_script_new();
void clv_dialog_script_set_file(GtkWidget *dialog, const char *root, const char *path);
