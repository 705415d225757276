#pragma once

#include "foundation/min_lex.h"
#include "scan/drx_scan.h"
#include "scan/drx_scan_settings.h"

// The inside of a run: what its steps know of one another, and the steps themselves.

struct drx_scan_run {
    drx_scan_engine &engine;
    drx_req &drx = *engine.drx;
    std::stop_token stop = drx_scan_stop_token(engine);

    drx_scan_settings settings = {}; // as the scanner last told them
    msg_list sent = {};              // the settings that it got from us
    std::string info_text = {};      // of the parameters set last, for the info file
    size_t next_back_par = 0;
    int front_images = 0, back_images = 0;      // of this scan
    int continuous_counter = 0;                 // scans of a scanner that feeds itself
    bool starts_scan = true, starts_run = true; // until the next info file

    // An image that comes with its PDF.
    bool has_pdf() const { return engine.mode & DRX_SCAN_KVN && settings.format == drx_scan_settings::PDF; }
};

void drx_scan_thread(drx_scan_engine &engine); // a whole run

// Calls a function of the table, and gives its answer: 0 when there is none.
int drx_scan_call(drx_scan_engine &engine, drx_scan_callback_type type);
int drx_scan_call(drx_scan_engine &engine, drx_scan_callback_type type, const drx_scan_callback &callback);
int drx_scan_call_status(drx_scan_engine &engine, int status);
void drx_scan_has_begun(drx_scan_engine &engine); // its sheets come, or it waits for somebody

// ---- steps: each returns 0 or what went wrong ----

int drx_scan_par_set(drx_scan_run &run, const drx_scan_par_entry &entry, bool is_first);
int drx_scan_par_set_list(drx_scan_run &run);
int drx_scan_par_set_single(drx_scan_run &run, const char *text);
int drx_scan_check_par(drx_scan_run &run); // reads the scanner's settings
int drx_scan_check_settings(drx_scan_run &run);
int drx_scan_scan(drx_scan_run &run);

// Whether the image, preview or thumbnail is ready, and its size.
int drx_scan_test_file(drx_scan_run &run, drx_scan_kind kind);
int drx_scan_fetch_file(drx_scan_run &run, drx_scan_kind kind);
int drx_scan_write_info(drx_scan_run &run);
std::string drx_scan_info_text(drx_scan_run &run, int64_t now);

// Where the next file goes: "<directory>/kvn-00007.image".
std::string drx_scan_path(const drx_scan_engine &engine, drx_scan_kind kind, const char *extension);
