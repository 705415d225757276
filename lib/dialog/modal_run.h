#pragma once

#include <gtk/gtk.h>

// The one way in which the GUI thread waits for the user's answer. Meanwhile all windows are drawn, and
// timers and the calls of other threads are served; only the asking window takes clicks and keys. It may be
// destroyed at any time, also with its parent.

// Shows the window and returns the result of modal_end, or `otherwise` when the window is closed, destroyed
// or hidden without one, or when the program ends. Runs may be nested, also of one window; the outer one
// returns after the inner one. The window stays: destroying it is the caller's.
int modal_run(GtkWidget *window, int otherwise);
// Ends the innermost run of the window. Nothing happens when there is none.
void modal_end(GtkWidget *window, int result);
void modal_end_all(); // the program ends: nobody gets an answer any more

// The same for a window made only for this question: destroyed when it returns.
int modal_ask(GtkWidget *window, int otherwise);

// `window` stays above the window of `widget`, in its middle, and goes with it. Null: in the middle of the
// screen.
void modal_set_parent(GtkWidget *window, GtkWidget *widget);
