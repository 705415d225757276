#pragma once

#include "dialog/clv_dialog.h"

#include <string>

// Chooses a user view: a folder of layout scripts for the main window, the user's own or one that came with
// the programs. The run gives 0 when one was chosen.

GType clv_view_browser_get_type();
#define CLV_IS_VIEW_BROWSER(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_view_browser_get_type())

GtkWidget *clv_view_browser_new();
void clv_view_browser_set_view_name(GtkWidget *dialog, const std::string &name); // selected at the start

// Of the chosen one; empty: none was.
std::string clv_view_browser_get_view_name(GtkWidget *dialog);
std::string clv_view_browser_get_view_path(GtkWidget *dialog);
