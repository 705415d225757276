#pragma once

#include "parameters/drx_par.h"
#include "scanner/drx_req.h"

#include <chrono>

// All that a scanner offers, as the windows of the suite need it: the settings of scans and rescans with the
// program that checks them, and those that only the suite uses ("kvn_unit", "kvn_asplit_..." and
// "kvn_msplit_...", with the set mask 4 and DRX_PAR_FLAG_PROGRAM).
//
// Takes several requests: it belongs on a worker. `tell` hears what the user should know, with flags of
// clv_status_flag; a stop is not told. Null: there are no settings. `req` keeps its session open.
//
// `patience`: as in drx_open_within.
std::shared_ptr<drx_par> drx_fetch_par(const std::shared_ptr<drx_req> &req,
                                       const std::function<void(const char *text, uint32_t flags)> &tell,
                                       std::chrono::seconds patience = {});
