#pragma once

#include <gtk/gtk.h>

// Opens the manual, or says what is missing. 0, or the errno that kept the viewer from starting.
// `choose`: the user may take another of the documents beside it.
int clv_manual(GtkWidget *parent, bool choose = false);
void clv_about(GtkWidget *parent); // shows the version and its makers until the user closes it
