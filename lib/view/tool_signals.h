#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <vector>

// What buttons and keys of the scan tool do with the tools of a ClvDraw, "signal-tool-undo" and its like:
// each can be used while it has something to do, and those that switch a tool show whether it is there. They
// go with `window`. `active` is the one of its drawing areas that the user works on.
void tool_signals_listen(GtkWidget *window, const std::vector<GtkWidget *> &draws,
                         std::function<GtkWidget *()> active);
void tool_signals_show(GtkWidget *draw); // it is the active one now
