#pragma once

#include <gtk/gtk.h>

#include <functional>

// For a window that covers the whole screen with a part of the window of `of`: all keys of that one work in
// it, too. Escape ends what runs, and calls `leave` when nothing does; so does the window manager.
void full_screen_keys(GtkWidget *window, GtkWidget *of, std::function<void()> leave);

// Gives a window the user's own keys in another one. The hotkeys fill it.
inline std::function<void(GtkWidget *window, GtkWidget *of)> full_screen_share_keys;
