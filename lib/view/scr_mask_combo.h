#pragma once

#include "dialog/widget_class.h"

// Chooses one of the open job's masks for the pages on show, and stores what they have now. Follows the job
// and its list of masks.
//
// Signal: "activity", whenever it is used.

GType scr_mask_combo_get_type();

GtkWidget *scr_mask_combo_new();
void clv_scr_mask_combo_set_app(GtkWidget *combo, int app); // APP_TOOL has masks of its own
void clv_scr_mask_combo_set_signal_group(GtkWidget *combo, const char *group); // null: none
