/*
 * Builds the top-level window around a scan tool, which is its only child and can be fetched from
 * it.
 */
#include "scan-tool/clv_scan_tool_top.h"

#include "dialog/clv_top.h"
#include "scan-tool/clv_scan_tool.h"

GType clv_scan_tool_top_get_type() { return widget_subclass("ClvScanToolTop", clv_top_get_type()); }

GtkWidget *clv_scan_tool_top_new()
{
    GtkWidget *const top = widget_new(clv_scan_tool_top_get_type()), *const tool =
                                                                         clv_scan_tool_new(GTK_WINDOW(top));
    clv_top_set_size(top, 1260, 860);
    gtk_container_add(GTK_CONTAINER(top), tool);
    gtk_widget_show(tool);
    // True keeps GTK from destroying the window by itself; closing is left to clv_scan_tool_exit,
    // whose answer is dropped.
    on_event(top, "delete-event", [tool](GdkEvent *) { return clv_scan_tool_exit(tool), true; });
    return top;
}

GtkWidget *clv_scan_tool_top_get_scan_tool_win(GtkWidget *top) { return gtk_bin_get_child(GTK_BIN(top)); }
