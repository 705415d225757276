#pragma once

#include <gtk/gtk.h>

// Where a window was and how large, kept in the program's settings under the widget's name.

// Puts the window where it was; at its first start into the middle, in the size given (0: its own). Never
// beyond the screen.
void window_place_restore(GtkWidget *window, const char *position, int width, int height);
void window_place_keep(GtkWidget *window, const char *position); // after each change
