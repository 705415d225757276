#pragma once

#include "dialog/clv_dialog.h"
#include "naming/clv_index_list.h"
#include "script/kvn_script.h"

#include <memory>

// The "Index Variable Browser": the user picks an index variable, and the caller gets it as the item of a
// layout script that describes its field in the form of a job or page. The run gives 0 when one was picked.

GType clv_index_browser_get_type();

GtkWidget *clv_index_browser_new();
void clv_index_browser_set_wise(GtkWidget *browser, unsigned mask); // for the next list; at first all
// `declare` goes into the item.
void clv_index_browser_set_list(GtkWidget *browser, std::shared_ptr<const clv_index_list> list, int declare);
void clv_index_browser_set_index_edit(GtkWidget *browser,
                                      bool edit); // the menu shows "Add", "Edit", "Delete"
std::unique_ptr<kvn_script_item> clv_index_browser_get_script_item(GtkWidget *browser); // null: none selected
