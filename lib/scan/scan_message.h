#pragma once

#include "foundation/clv_status_flag.h"
#include "scan/drx_scan.h"

// What the scan engine reports, as whoever watches the scan sees it.
struct scan_message {
    std::string text;
    uint32_t flags = 0; // clv_status_flag. With CLV_STATUS_POPUP_OK the scan waits until it has been read
    enum {
        GOES_ON,
        WAITS, // for the start button or a document
        ENDS,  // before its time
    } scan = GOES_ON;
    std::stop_token stop = {}; // of the run: nobody waits for an answer any more
};

// Shows each status, warning and error of the engine's runs, on the engine's thread:
//
//     scan_message_follow(*engine, [this](const scan_message &message) {
//         clv_status_put(status, message.text.c_str(), message.flags, message.stop);
//     });
//
// The three callbacks of the engine are then taken. DRX_SCAN_RUNNING: a run is active.
int scan_message_follow(drx_scan_engine &engine, const std::function<void(const scan_message &)> &show);

// A sheet that the scanner has let go could not be stored, and why: what to do.
std::string scan_message_not_stored(const std::string &why);

// At the end of a run, for the line behind "Ready" and all errors: a sheet that the scanner has taken in
// (drx_scan_engine::has_sheet) did not come, or without its back.
scan_message scan_message_broken_off();

scan_message scan_message_refused(int result); // why no run started: a drx_scan_result other than 0
