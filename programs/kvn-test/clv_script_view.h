#pragma once

#include "dialog/widget_class.h"

// The editor of layout scripts: the tree of a script's items, the attributes of the one selected, and the
// elements that can be added, each with its help. It tries the layout out on the spot.

GType clv_script_view_get_type();

GtkWidget *clv_script_view_new();
// The elements that there are; null: those that ship. For the next script.
void clv_script_view_set_prototype_file(GtkWidget *view, const char *path);
// Null: "noname.scr". A file that does not exist yet begins with an empty window. False: it does not parse,
// which the user has been told, or cannot be read.
bool clv_script_view_set_file(GtkWidget *view, const char *path);
bool clv_script_view_may_close(GtkWidget *view); // asks when there are changes
