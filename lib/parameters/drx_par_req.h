#pragma once

#include "parameters/drx_par.h"
#include "scanner/drx_req.h"

// Settings on their way from and to a scanner. Each call is a request of the connection and returns its
// result.

// ---- sending ----

int drx_par_set(drx_req &req, const char *text); // a value string
int drx_par_set_ext(drx_req &req, const char *name, const char *value);
// Each setting of its own, so that one which the scanner refuses does not keep the others away. The first
// failure.
int drx_par_set_single(drx_req &req, const char *text);
int drx_par_entry_emit(const drx_par_entry &entry); // by the connection of its set

// ---- reading ----

int drx_par_get(drx_req &req, const char *name, std::string &description); // empty: the scanner has none
// All settings of one of its lists, as a value string or as a set. A set also comes with a mere warning.
int drx_par_get_str_all(drx_req &req, std::string &text, drx_par_set_mask list = DRX_PAR_SCAN);
int drx_par_get_all(drx_req &req, std::shared_ptr<drx_par> &par, bool check,
                    drx_par_set_mask list = DRX_PAR_SCAN);
// The settings for scans and rescans together, with the program that checks them. The set keeps the
// connection.
int drx_par_get_all_ext(const std::shared_ptr<drx_req> &req, std::shared_ptr<drx_par> &par, bool check);

// Reads one again, by the connection of its set: its description may depend on others.
int drx_par_entry_refresh(drx_par_entry &entry);
