#pragma once

#include "hotkeys/hotkey_table.h"

// A button for each hotkey of the table that has a button text, in the place of `old` (null: there is none
// yet). Its owner makes it anew whenever the table has changed. The table lives as long as the window.
GtkWidget *init_hotkey_box(GtkWidget *container, GtkWidget *old, hotkey_table &table);
