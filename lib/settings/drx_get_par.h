#pragma once

#include "parameters/drx_par.h"

#include <gtk/gtk.h>

#include <chrono>
#include <memory>
#include <stop_token>

// The settings of the scanner at this address, ready to be shown and scanned with (drx_fetch_par.h). Null:
// there are none, and the user has been told why. From any thread; a window's own worker hands in its stop.
//
// `status` is the status widget that reports; null: the program's. `proxy` may be null. So may `req`, a
// connection to use: without one it takes its own. Whether the scanner rescans by itself tells
// par->req->info.virtual_rescan. Every change of the set is recorded while signals are.
std::shared_ptr<drx_par> drx_get_par(GtkWidget *status, const char *host, const char *proxy,
                                     std::shared_ptr<drx_req> req = nullptr, const std::stop_token &stop = {},
                                     std::chrono::seconds patience = {});
