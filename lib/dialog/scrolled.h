#pragma once

#include <gtk/gtk.h>

// As high as its content, up to this many pixels; beyond them it scrolls, also to the widget that gets the
// focus.
GtkWidget *scrolled_new(GtkWidget *content, int most_height);
