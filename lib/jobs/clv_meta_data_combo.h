#pragma once

#include "dialog/widget_class.h"
#include "job/meta_data_combo.h"

#include <memory>

// A combo box with the metadata sets that an output format can get. What the user chooses goes into the job's
// finalize settings at once; the owner writes their file.

GType clv_meta_data_combo_get_type();

GtkWidget *clv_meta_data_combo_new(const meta_data_combo &use);
// Fills it with the sets of the list. Null settings: nothing is kept. False: there is none of its kind.
bool clv_meta_data_combo_set_index_list(GtkWidget *combo, const clv_index_list &sets,
                                        std::shared_ptr<kvn_cfg> finalize);
