#pragma once

#include "dialog/widget_class.h"

// All icons beside those of the active icon set, for who draws one. "Close" ends a run with 2.

GType clv_icon_view_get_type();
GtkWidget *clv_icon_view_new();
