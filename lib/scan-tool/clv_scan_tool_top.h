#pragma once

#include <gtk/gtk.h>

// The window of the scan tool, which remembers its place under its name. Closing it asks first.
GType clv_scan_tool_top_get_type();
GtkWidget *clv_scan_tool_top_new();
GtkWidget *clv_scan_tool_top_get_scan_tool_win(GtkWidget *top); // the ClvScanTool in it
