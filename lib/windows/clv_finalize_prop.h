#pragma once

#include <gtk/gtk.h>

// The user's settings for finalize, "finalize.kvn-cfg", in a dialog above the parent. 0: they have been
// stored.
int clv_finalize_prop(GtkWidget *parent);
