#pragma once

#include <gtk/gtk.h>

#include <cstdint>

// A window with a text file, or a part of it, that stays until the user closes it.

enum clv_show_file_flag : unsigned { SHOW_FILE_LOG = 2 }; // starts at the end, and offers to save the text

// The bytes from `start` up to `end` (0: the end of the file). `title` may be null. Null without a file.
GtkWidget *clv_show_file(const char *file, const char *title, unsigned flags = 0, int64_t start = 0,
                         int64_t end = 0);
void clv_show_file_set_file(GtkWidget *dialog, const char *file, int64_t start = 0, int64_t end = 0);
void clv_show_file_goto_end(GtkWidget *dialog);
