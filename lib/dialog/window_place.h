#pragma once

#include <gtk/gtk.h>

// Where a window was and how large, kept in the program's settings under the widget's name.

// Puts the window where it was, but never beyond the screen. `first` is its size at the first start; where
// that is nothing, or there are no settings, it comes into the middle in the size `otherwise`.
void window_place_restore(GtkWidget *window, const char *position, GtkRequisition first,
                          GtkRequisition otherwise);
void window_place_keep(GtkWidget *window, const char *position); // after each change

// For a small window that belongs to what the user has just pressed: at the pointer, or after a key, when
// that may lie anywhere, above the window that it is transient for.
void window_place_at_user(GtkWidget *window);

// Before it opens: away from what the user wants to see meanwhile, a part of the screen. Where there is no
// room beside that, it covers as little as possible.
void window_place_beside(GtkWidget *window, const GdkRectangle &seen);
