#pragma once

#include <gtk/gtk.h>

// Opens the manual, or says that it isn't installed. 0, or the errno that kept the viewer from starting.
int clv_manual(GtkWidget *parent);
void clv_about(GtkWidget *parent); // shows the version and its makers until the user closes it
