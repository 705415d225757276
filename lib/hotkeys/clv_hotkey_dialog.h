#pragma once

#include "hotkeys/hotkey_table.h"

#include <string>

// The window in which the user edits the hotkeys of a running program. They work while he edits them, as soon
// as another window has the focus; without saving, those of the file come back.
//
// Opens it above `window`, or brings it to the front: what a window does on "signal-hotkey-edit". `table` is
// the window's own, `file` is where it comes from, and `changed` is called whenever the table has changed. A
// message that begins with a blank is a recorded program and becomes a new row. Whoever loads another file
// into the table, or ends the window, asks clv_hotkey_dialog_leave, and destroys the dialog first.
GtkWidget *clv_hotkey_dialog_open(GtkWidget *window, hotkey_table &table, const std::string &file,
                                  hotkey_app app, std::function<void()> changed,
                                  const char *message = nullptr);
// False: there is something unsaved in the one above this window, which the user wants to keep.
bool clv_hotkey_dialog_leave(GtkWidget *window); // null: no window, no dialog
