#pragma once

#include "dialog/dialog_rows.h"
#include "naming/clv_index_list.h"

#include <vector>

// The orders in which a job can number its pages: those that every job has, and the functions of its users
// for that purpose. `string` is the id that the job keeps, `help` says for what scans it is.
std::vector<clv_combo_row> numbering_orders_get(const clv_index_list &variables);
