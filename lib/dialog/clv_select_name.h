#pragma once

#include "dialog/dialog_rows.h"

#include <functional>

// Asks for a name: one of a list or, where something is saved, also a new one. A listed name is only
// overwritten when the user agrees. The run gives 0 when a name was confirmed.

// `type`: the name of a widget class of its own, which keeps a size and place of its own.
GtkWidget *clv_select_name_new(const char *type = nullptr, const char *caption = nullptr);
// The strings of the rows are the names; the first is chosen. `select_only`: no other can be typed. `now`
// gives the names that are taken by the time when one is confirmed: others may save there, too.
void clv_select_name_set_list(GtkWidget *dialog, std::vector<clv_combo_row> rows, bool select_only,
                              std::function<std::vector<std::string>()> now = {});
void clv_select_name_set_name(GtkWidget *dialog, const char *name); // null: none
std::string clv_select_name_get_name(GtkWidget *dialog);
