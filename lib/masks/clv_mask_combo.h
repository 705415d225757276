#pragma once

#include "dialog/widget_class.h"

#include <string>

// A combo of the masks that the open job has stored (masks/mask_file.h).

GType clv_mask_combo_get_type();

GtkWidget *clv_mask_combo_new();
void clv_mask_combo_set_typ(GtkWidget *combo, int typ);           // mask_typ; from the next refresh on
void clv_mask_combo_refresh(GtkWidget *combo);                    // reads the file again
void clv_mask_combo_set_name(GtkWidget *combo, const char *name); // one it doesn't have changes nothing
std::string clv_mask_combo_get_name(GtkWidget *combo);            // of the active row, or the last one
