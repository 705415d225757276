#pragma once

#include <gtk/gtk.h>

// Destroys the widget on the GUI thread, and does not wait.
void destroy_from_thread(GtkWidget *widget);
