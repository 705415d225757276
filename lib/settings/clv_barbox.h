#pragma once

#include "dialog/widget_class.h"

// A column of bars, each with a narrow handle at its left edge. A click on the handle closes the bar and
// leaves a handle below the others, which opens it again, at its own place.

GType clv_barbox_get_type();
#define CLV_IS_BARBOX(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_barbox_get_type())

GtkWidget *clv_barbox_new();
// Its bars side by side, for windows that need the height. Each gets what it asks for; what the last one has
// no room for is in the menus at the ends of its tool bars.
GtkWidget *clv_barbox_row_new();
void clv_barbox_append(GtkWidget *barbox, GtkWidget *bar, const char *label); // null: without a name
