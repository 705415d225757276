#pragma once

#include "dialog/widget_class.h"

// A main window: remembers its place and size in the program's settings, under the widget's name.

GType clv_top_get_type();
GtkWidget *clv_top_new(int width, int height);                // the size of the first start
void clv_top_set_size(GtkWidget *top, int width, int height); // the same, of a class made of this one
