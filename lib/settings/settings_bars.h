#pragma once

#include <gtk/gtk.h>

// What the two bars of clv_settings.h hold: everything that an operator changes all day.

struct settings_bars {
    GtkWidget *box;         // a ClvSetBox with the bars and all their settings
    GtkWidget *save, *load; // tool buttons, for the caller to connect
};
settings_bars settings_bars_new();
