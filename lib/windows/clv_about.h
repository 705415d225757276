#pragma once

#include <gtk/gtk.h>

void clv_about(GtkWidget *parent); // shows the version and its makers until the user closes it
