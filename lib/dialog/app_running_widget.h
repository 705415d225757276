#pragma once

#include <gtk/gtk.h>

// The main window that a second start of the program brings to the front, while it exists. See
// app_running_set_raise.
void set_app_running_widget(GtkWidget *window);
