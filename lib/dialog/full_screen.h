#pragma once

#include <gtk/gtk.h>

#include <functional>

// A window that covers the whole screen with a part of the window of `of`, which waits. The caller fills and
// shows it. All keys of that window work here, too. Escape ends what runs, and calls `leave` when nothing does;
// so does the window manager.
GtkWidget *full_screen_new(GtkWidget *of, std::function<void()> leave);

// Gives a window the user's own keys in another one. The hotkeys fill it.
inline std::function<void(GtkWidget *window, GtkWidget *of)> full_screen_share_keys;
