#pragma once

#include <gtk/gtk.h>

// One side of the document in the scan tool: a ClvView with the menus of the scan tool. Its tool box stays as
// the user has left it, under `cfg_name`.
GtkWidget *clv_scan_tool_view_new(const char *cfg_name);
