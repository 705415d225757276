#pragma once

#include "dialog/widget_class.h"

// A small box inside a GtkFixed, with one child. The user drags it around, and resizes it by its border. It
// stays within its parent.

GType clv_tool_get_type();
#define CLV_IS_TOOL(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_tool_get_type())

GtkWidget *clv_tool_new();
void clv_tool_put(GtkWidget *box, GtkWidget *child); // inside its border
// In its parent.
void clv_tool_place(GtkWidget *box, GdkRectangle at);
