#pragma once

#include "dialog/clv_dialog.h"

#include <string>

// The dialog in which one hotkey program is put together. The run gives 0 when it is to be taken.
GtkWidget *clv_hotkey_edit_new();
bool clv_hotkey_edit_set_hotkey_str(GtkWidget *edit, const std::string &text); // false: it cannot run
std::string clv_hotkey_edit_get_hotkey_str(GtkWidget *edit);
