#pragma once

#include <gtk/gtk.h>

// Sends any signal by hand, for developers: "-script-signal-test-on", and "-lua" for scripts. Null: nobody
// asked for it.
GtkWidget *developer_row_new();
