#pragma once

#include <gtk/gtk.h>

#include <string>

// The hotkeys of a job, a page for each of the windows that have some. It emits "hotkey_changed" after each
// change.
GtkWidget *clv_hotkey_page_new();
// False: one cannot be read. It is not shown, and writing leaves it alone.
bool clv_hotkey_page_read_files(GtkWidget *page, const std::string &folder);
int clv_hotkey_page_write_files(GtkWidget *page,
                                const std::string &folder); // the first failure: a replace_result
