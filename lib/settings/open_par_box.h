#pragma once

#include <gtk/gtk.h>

#include <functional>

// A window that opens once.

struct par_box {
    const char *name; // its settings are kept under it, below the name of the parent's window
    std::function<GtkWidget *()> make;
};

// Or brings it to the front. `window` is null again when it has been closed: a place that outlives it.
void open_par_box(GtkWidget *parent, GtkWidget *&window, const par_box &box);
