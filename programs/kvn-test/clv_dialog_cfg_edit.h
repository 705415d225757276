#pragma once

#include "dialog/widget_class.h"

// A dialog for any settings file: loads, changes and saves it. For support and developers.

GType clv_dialog_cfg_edit_get_type();
GtkWidget *clv_dialog_cfg_edit_new();
