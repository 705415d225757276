#pragma once

#include <functional>
#include <gtk/gtk.h>

// Which window lies in front, so that each question is seen by whom it waits for.

// Shows `window` on the whole screen, above that of `widget`, which waits. Until it closes, whatever opens
// stands above it, and not above a window that it covers.
void window_fill_screen(GtkWidget *window, GtkWidget *widget);

// Shows a window that stays open, such as the scanner's settings. One that is open already comes to the
// front, above what has opened since, too.
void window_present(GtkWidget *window);

// It has all keys and clicks only because it stands above a page on the whole screen: nobody is asked
// anything.
bool window_shares_keys(GtkWidget *window);

// Brings it to the front with the keyboard, also while the user works in another program.
void window_to_front(GtkWidget *window);

// For a button that stops what runs: a click works also while another window waits for an answer.
void window_front_always(GtkWidget *button);

// A key that the window has no use for, one that stays open beside others. True: it was used. The hotkeys
// fill it.
inline std::function<bool(GtkWidget *window, GdkEventKey &key)> window_unused_key;

void window_front_init(); // once, before there are windows
