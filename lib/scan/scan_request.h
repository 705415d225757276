#pragma once

#include "scan/drx_scan.h"

// How a window starts a scan. It makes its engine once (drx_scan_new), shows what that reports
// (scan_message_follow), and gives it callbacks for the files. Then, for each run:
//
//     int result = scan_start(*engine, {.host = host,
//                                       .settings = drx_par_gen_str(*par),
//                                       .directory = KVN_ENV.path_drx_tmp,
//                                       .prefix = "kvn-",
//                                       .activity = ACTIVE_SCAN});
//     if (result != DRX_SCAN_OK)
//         show(scan_message_refused(result));
//
// The user's preferences, the program's options and what the scanner's model needs come along by themselves.
// Delays and the like, which few windows know, are set at the engine before.
struct scan_request {
    std::string host = {}, proxy = {};       // no host: the one that the engine has
    std::string settings = {};               // of the scanner
    std::vector<std::string> turns = {};     // more of them: the scans have them in turn, with `settings`
    std::vector<std::string> for_scans = {}; // what every scan has besides
    // An image of each scan for every one of these; `front` and `back` for those of one side (drx_scan.h)
    std::vector<std::string> regions = {}, front = {}, back = {};

    // Without DRX_SCAN the last scan comes again, as the settings now ask
    unsigned mode = DRX_SCAN | DRX_SCAN_IMAGE | DRX_SCAN_PREVIEW | DRX_SCAN_INFO | DRX_SCAN_KVN |
                    DRX_SCAN_CHECK_PREVIEW | DRX_SCAN_CHECK_IMAGE;
    int count = 0; // of a batch

    std::string directory = {}, prefix = {}; // "<directory>/<prefix>00007.image"
    // -1: behind the files that lie there, so that no page is lost which nobody has taken yet. 0 for pictures
    // that are only looked at: each run replaces the last one's.
    int first_number = -1;

    // For the info file of each image: the program's name, who has logged in, and further lines
    std::string application = {}, user = {};
    std::vector<std::pair<std::string, std::variant<int, std::string>>> info = {};

    bool is_unattended = false;           // another program has asked: what goes wrong waits for nobody
    bool check_settings = true;           // an image that was scanned with other settings ends the run
    bool refresh_viewer = true;           // of the scanner, if the model has one
    activity_kind activity = ACTIVE_SCAN; // until the stop callback has returned, or drx_scan_over
    std::string job = {};                 // the capture directory of the one whose pages they become
};

// A drx_scan_result. While a run is active it is refused, and changes nothing.
int scan_start(drx_scan_engine &engine, const scan_request &request);
