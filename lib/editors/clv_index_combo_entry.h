#pragma once

#include "dialog/clv_dialog.h"

#include <string>
#include <vector>

// The dialog that edits the choices of a combo box or radio group, one a row. A choice that was given only a
// label or only a value gets the same for both.

struct index_choice {
    std::string label, value; // a number as decimal text
};

GType clv_index_combo_entry_get_type();

GtkWidget *clv_index_combo_entry_new();
// For the rows added from then on: INDEX_INT, else texts; and whether those are folders, chosen by "Browse".
void clv_index_combo_entry_set_data_typ(GtkWidget *dialog, int type);
void clv_index_combo_entry_set_path_browser(GtkWidget *dialog, bool paths);
void clv_index_combo_entry_add_child(GtkWidget *dialog, const index_choice &choice);
std::vector<index_choice> clv_index_combo_get_entry_list(GtkWidget *dialog); // without the rows removed
