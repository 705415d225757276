#pragma once

#include <gtk/gtk.h>

#include <functional>

// A window that opens once, and remembers whether it was open when the program ended.

struct par_box {
    const char *name; // its settings are kept under it, below the name of the parent's window
    std::function<GtkWidget *()> make;
    std::function<void(GtkWidget *window)> opened = {};
};

// Or brings it to the front. `window` is null again when it has been closed: a place that outlives it.
void open_par_box(GtkWidget *parent, GtkWidget *&window, const par_box &box);
// Opens it if it was open last time, in programs that do so (global_prop.reopen_par_boxes).
void open_par_box_check_open(GtkWidget *parent, GtkWidget *&window, const par_box &box);
void open_par_box_close(GtkWidget *parent, GtkWidget *&window, const char *name); // at the end of the program
