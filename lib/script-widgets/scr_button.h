#pragma once

#include "script-widgets/scr_binding.h"

// Buttons that work a signal, also where code and no script makes them: bind them with scr_bind_signal and
// scr_bind_remote.

GtkWidget *scr_button_new();
GtkWidget *scr_toggle_button_new(); // bound with BIND_SWITCH

void scr_button_set_icon(GtkWidget *button, const char *icon); // of either, above the label
