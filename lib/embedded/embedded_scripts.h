#pragma once

#include <gtk/gtk.h>

// Users' scripts of the main program. They lie in the folders "embedded" of the installation, of the user and
// of the open job, and are started from a list, by signals, from entries of settings forms, and by tools of
// the image views.

// The main window calls it once. Its scripts work with this window until it goes.
void embedded_init(GtkWidget *window);

// Runs a file, or the function of that name in it (may be null), and returns when it has ended; the windows
// go on meanwhile. For another program that waits it returns at once: that one hears how the script has
// ended. Not 0: it ended early, which the user has been told.
int lua_kvn_exec_file(const char *path, const char *function = nullptr);
int lua_kvn_load(GtkWidget *parent); // one that the user chooses; 4: none

// Lets the user choose a script; see dialog/clv_select.h.
GtkWidget *clv_list_embedded_new();
