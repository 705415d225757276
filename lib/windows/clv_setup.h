#pragma once

#include <gtk/gtk.h>

// The defaults of the whole installation: language, scanner, directories, image viewer, workstation. Every
// field has a value that works, so that a new user only needs to save.

// Run it with clv_dialog_run. `first_start`: there is nothing to cancel.
GtkWidget *clv_setup_new(bool first_start);
void dialog_setup(); // at the first start: shows it and waits until it is closed
