#pragma once

#include <gtk/gtk.h>

// For developers: shows where an index variable may be used, the number in `clv_index_entry::wise`, as a
// check button for each bit, and makes the number from them.
GtkWidget *clv_wise_edit_new();
