#pragma once

#include <gtk/gtk.h>

// What the panels beside the image have in common: a frame with a box, and rows that show a value.

GtkWidget *scr_panel_box(GtkWidget *frame);
// An entry that only shows. Width -1: as wide as it gets.
GtkWidget *scr_panel_add_row(GtkWidget *box, const char *caption, int width);
void scr_panel_set_number(GtkWidget *entry, int value);
