#pragma once

#include "group.h"

#include <gtk/gtk.h>

// The window of the editor, until it is closed. `file` may be empty. The languages shown are those that a
// file names or, where it has them, these. 1: the file cannot be read.
int edit(const std::string &file, const edit_langs &shown);

// The same without running it, for tests.
GtkWidget *edit_window_new(const edit_langs &shown = {});
bool edit_window_load(GtkWidget *window, const std::string &file);
void edit_window_keep_unsaved(GtkWidget *window); // until the same file is loaded again
