#pragma once

#include <gtk/gtk.h>

// What the panels beside the image have in common: a frame with a box, and rows that show a value.

GtkWidget *scr_panel_box(GtkWidget *frame);
GtkWidget *scr_panel_add_row(GtkWidget *box, const char *caption,
                             int width); // an entry that only shows; -1: as wide as it gets
void scr_panel_set_number(GtkWidget *entry, int value);
