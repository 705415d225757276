#pragma once

#include "scanner/kvn_scanner_cfg.h"
#include "settings/drx_get_par.h"

// The settings of the scanners that were used last: going back to one of them takes no time, and nothing of
// its settings is lost.

// Connects to the scanner if it is not among them. The windows wait, and Escape ends it. Null: there are
// none, which the user was told, unless `error` says why the scanner does not answer. What it says of itself
// goes into `scanner`.
std::shared_ptr<drx_par> kvn_connect_get_drx_par(GtkWidget *status, kvn_scanner_cfg &scanner,
                                                 std::string &error);
void kvn_connect_clear_cache();
