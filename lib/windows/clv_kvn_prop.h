#pragma once

#include <gtk/gtk.h>

// The user's settings for the main program. Run it with clv_dialog_run_with_toplevel; 0: they have been
// stored, and the windows know. Bit 0x1 of "KvnProperties.KvnPropFlags" then says that some hold from the
// next start on.
GtkWidget *clv_kvn_prop_new();
