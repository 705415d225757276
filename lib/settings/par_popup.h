#pragma once

#include "parameters/drx_par.h"

#include <gtk/gtk.h>

// A small window with a few settings, such as those of the colour mode that was just chosen. It opens beside
// its button, and goes with Escape or a click elsewhere.

struct par_popup {
    const char *name; // of the window
    const char *title;
    const char *layout; // parbox_layout.h
};

// Null: the scanner has none of the settings.
GtkWidget *par_popup_new(GtkWidget *beside, const par_popup &popup, const std::shared_ptr<drx_par> &par);
