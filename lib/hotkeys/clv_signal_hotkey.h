#pragma once

#include "dialog/clv_dialog.h"

#include <string>

// The window in which users put together their side bars and menus: pages, buttons, what each does, and which
// key or MIDI event presses it. Show it with gtk_widget_show. Saving makes it work at once.

GtkWidget *clv_signal_hotkey_new();
// For a program of its own: the view that the other windows show stays as it is.
void clv_signal_hotkey_set_standalone(GtkWidget *editor, bool standalone);
// Which one is edited, as hotkey_page_sets names it: "kvn-sidebar" at first. Unsaved changes are asked about.
void clv_signal_hotkey_set_src(GtkWidget *editor, const char *name);

// Opens it, or brings it to the front: what a window does on "signal-sidebar-edit", with the text that
// "editor" has in the message (empty: the first one).
void clv_signal_hotkey_open(GtkWidget *window, const std::string &name);
// At the end of the program. False: there is something unsaved in it, which the user wants to keep.
bool clv_signal_hotkey_leave();
