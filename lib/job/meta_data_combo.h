#pragma once

#include "config/kvn_cfg.h"
#include "naming/clv_index_list.h"

// Which of a job's metadata sets goes into the files of an output format. A set is an index entry that is
// offered for that kind of metadata.
struct meta_data_combo {
    unsigned kind = 0; // an INDEX_COMBO_..._META_DATA_SET; 0: the format takes none
    bool mpage = false;
    const char *cfg_id = nullptr;      // keeps the choice in the job's finalize settings
    const char *fallback_id = nullptr; // holds as long as there is none
};

// The sets to choose from: index entries with a function and a variable.
std::vector<const clv_index_entry *> clv_meta_data_combo_get_sets(const meta_data_combo &combo,
                                                                  const clv_index_list &sets);
// The chosen one; without a choice, the first. Null: there is none.
const clv_index_entry *clv_meta_data_combo_get_set(const meta_data_combo &combo, const clv_index_list &sets,
                                                   kvn_cfg *finalize);
void clv_meta_data_combo_set_entry_by_string(const meta_data_combo &combo, kvn_cfg &finalize,
                                             const std::string &function);

// Appends the function that finalize calls for this kind of metadata: that of the chosen set, or one that
// writes none. False: there was no set.
bool clv_meta_data_combo_get_function_list(const meta_data_combo &combo, const clv_index_list &sets,
                                           kvn_cfg *finalize, clv_index_list &list);
