#pragma once

#include "dialog/widget_class.h"
#include "finalize/finalize_queue.h"

// The finalize queue as a widget: its jobs, how far they are, and a button for everything that can be done
// with the chosen one. The queue works as long as the widget lives, whether or not anybody sees it.

GType clv_finalize_get_type();

GtkWidget *clv_finalize_new();
finalize_queue &clv_finalize_get_queue(GtkWidget *widget); // until it is destroyed

enum clv_finalize_policy {
    FINALIZE_REMOVE_READY = 1, // a job that ended well leaves the list
    FINALIZE_SHOW_WINDOW = 2,  // a hidden window is shown when a job starts
};
void clv_finalize_set_policy(GtkWidget *widget, int bits);

// Asks above the widget. The status line shows the question, too.
bool clv_finalize_ask(GtkWidget *widget, const char *question);
