#pragma once

#include <gtk/gtk.h>

// As high as its content, up to this many pixels; beyond them it scrolls, also to the widget that gets the
// focus.
GtkWidget *scrolled_new(GtkWidget *content, int most_height);

// In a list of rows the wheel scrolls the list, and leaves the values alone that pass below the pointer: for
// a slider, combo or number, and for all in a box.
void leave_wheel_to_list(GtkWidget *widget);
