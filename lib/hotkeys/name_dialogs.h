#pragma once

#include <gtk/gtk.h>

#include <string>
#include <vector>

// Two questions of the hotkey editors. An empty result: the user cancelled.

struct widget_choice {
    std::string name, script; // a piece of a layout script
};
// One of the widgets that a side bar can hold in place of a button.
const widget_choice *clv_widget_select(GtkWidget *parent,
                                       const std::vector<widget_choice> &choices); // null: none
// The name of a new view, which the folder must not have yet, in whatever letters.
std::string clv_view_name(GtkWidget *parent, const char *folder);
