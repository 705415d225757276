#pragma once

#include <gtk/gtk.h>

#include <functional>

// Gives a table a context menu: on a right click, which selects its row first, and on the keyboard's menu
// key. `fill` adds the entries that are possible at that moment; without any no menu opens.
void on_table_menu(GtkTreeView *table, std::function<void(GtkMenuShell *menu)> fill);
