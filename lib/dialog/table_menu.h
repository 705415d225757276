#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <string>

// Gives a table a context menu: on a right click, which selects its row first, and on the keyboard's menu
// key. `fill` adds the entries that are possible at that moment; without any no menu opens.
void on_table_menu(GtkTreeView *table, std::function<void(GtkMenuShell *menu)> fill);

// For its tooltip: the text that is pointed at, or that has the cursor, if its column is too narrow for it.
std::string table_cut_text(GtkTreeView *table, int x, int y, bool by_key,
                           const std::function<std::string(GtkTreeIter &place, int column)> &text);
