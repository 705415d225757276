#pragma once

#include "dialog/clv_dialog.h"

// "Move Images": the panel of scr_img_select.h in a window of its own, beside the image manager's. Its
// "Close" ends a run with 2.

GType clv_dlg_img_move_get_type();

GtkWidget *clv_dlg_img_move_new();
