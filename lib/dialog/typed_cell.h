#pragma once

#include <gtk/gtk.h>

// What is typed into this cell of a table counts also when the user goes on elsewhere without Return: it
// emits "edited" then, too. GTK alone drops the text.
void typed_cell_keep(GtkCellRenderer *cell);
