#pragma once

#include "hotkeys/hotkey_file.h"

#include <gtk/gtk.h>

// The editor of a hotkey file: a row for each hotkey, with its key, its command and the text of its button.
// The key is pressed in its field. It emits "hotkey_changed" after each change.

GtkWidget *clv_hotkey_new(hotkey_app app); // whose commands are offered

// A file that is not there gives an empty editor. False: it cannot be read; then it is not shown, and
// clv_hotkey_write_file leaves it alone.
bool clv_hotkey_load_file(GtkWidget *editor, const char *path);
int clv_hotkey_write_file(GtkWidget *editor, const char *path); // a replace_result
hotkey_file clv_hotkey_get(GtkWidget *editor);
// A new row with this command, such as a recorded program, which waits for its key.
void clv_hotkey_set_hotkey_str(GtkWidget *editor, std::string command);
