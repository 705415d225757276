#pragma once

#include "dialog/clv_dialog.h"

#include <string>

// Chooses a view: how the main window looks. The run ends with 0 when one was chosen; kvn_env_set_view takes
// it, and "signal-kvn-load-user-view" shows it.

GType clv_view_browser_get_type();

GtkWidget *clv_view_browser_new();
void clv_view_browser_set_view_name(GtkWidget *browser,
                                    const char *name); // selected at first; null: the one in use

// Of the chosen one; empty: none was.
std::string clv_view_browser_get_view_name(GtkWidget *browser); // its folder's
