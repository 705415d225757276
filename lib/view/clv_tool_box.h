#pragma once

#include "dialog/widget_class.h"
#include "view/tool.h"

// The list of a view's tools: chosen, ordered and named here. Whoever shows it puts the panel of the chosen
// one's values below (tool_parameters.h).
//
// Signal: "activity", at every press in it.

GType clv_tool_box_get_type();

GtkWidget *clv_tool_box_new();
void clv_tool_box_set_tool_root(GtkWidget *box, tool_root *root);  // null: none
void clv_tool_box_set_image_avail(GtkWidget *box, bool available); // what its menu offers
void clv_tool_box_set_image_version(GtkWidget *box, int version);
// "signal-tool-box-cmd" of that group moves the chosen tool; null: none.
void clv_tool_box_set_signal_group(GtkWidget *box, const char *group);
// Its pop-up menu is the item "view-tool-box-menu" of a layout script: a text, or a file's path.
void clv_tool_box_set_kvn_script(GtkWidget *box, bool is_text, const char *script, const char *group);
