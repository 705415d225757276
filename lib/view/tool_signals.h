#pragma once

#include <gtk/gtk.h>

// What buttons and keys of the scan tool do with the tools of a ClvDraw, "signal-tool-undo" and its like:
// each can be used while it has something to do, and those that switch a tool show whether it is there. They
// go with the drawing area.
void tool_signals_listen(GtkWidget *draw);
