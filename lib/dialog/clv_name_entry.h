#pragma once

#include <gtk/gtk.h>

// An entry for a name of one line. The keys that would end the line neither reach it nor its window, whose
// default button they would press.
GtkWidget *clv_name_entry_new();
