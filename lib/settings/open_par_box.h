#pragma once

#include <gtk/gtk.h>

#include <functional>

// A window that opens once.

struct par_box {
    const char *name; // its settings are kept under it, below the name of the parent's window
    std::function<GtkWidget *()> make;
};

// Opens it, or brings it to the front. `window` is where its owner keeps it, and null again once it has been
// closed.
void open_par_box(GtkWidget *parent, GtkWidget *&window, const par_box &box);
