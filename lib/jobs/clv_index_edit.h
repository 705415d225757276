#pragma once

#include "dialog/clv_dialog.h"
#include "naming/clv_index_list.h"
#include "script/kvn_script.h"

#include <memory>

// The dialog that makes or changes a field of an index form: what it is called, what edits it, and where its
// value comes from. The run gives 0 when the field is taken.

GType clv_index_edit_get_type();

// For a field of the job, INDEX_JOB, or of its pages, INDEX_PAGE. The names of the variables are taken.
GtkWidget *clv_index_edit_new(int index_typ, std::shared_ptr<const clv_index_list> variables);
// The field to change. One whose variable is in use keeps that and its type.
void clv_index_edit_set_script_item(GtkWidget *editor, const kvn_script_item &field, bool used);
// What is there now, as an item of a layout script.
std::unique_ptr<kvn_script_item> clv_index_edit_get_script_item(GtkWidget *editor);
