#pragma once

#include "image/img_raster.h"
#include "imgmng/drx_set.h"
#include "imgmng/img_store.h"
#include "parameters/drx_scan_par.h"

#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>

// A page scanned anew without the scanner: what the tools of a view ask for is done to its file. The first
// result becomes a new version of the page, each other one a page behind the one before.

struct virtual_rescan {
    int slot = 0;                       // of the page
    std::optional<int> brought_by = {}; // the picture that the tools were drawn on, as img_seen has it
    std::optional<int> version = {};    // and what had been made of it
    // As a scan takes them: the first of `scan` and all of `list` hold for each result, `image` makes one
    // each. What comes later wins.
    drx_scan_par scan = {}, list = {}, image = {};
    int image_pause = 0; // seconds after each result
    // A file in place of the page's, of which somebody has made the result already. What is drawn on the page
    // stays there.
    std::string picture = {};
    // What lies on the new version, as masks are saved. Without it: nothing, since all was applied.
    std::function<std::string(const img_raster &before, const img_raster &now)> drawing = {};
};

// In the info file of the result, where its places are now: quarters clockwise, and 4 or 8 when it was then
// mirrored, as drx_set has it; or that they have moved in another way.
inline constexpr char RESCAN_TURN[] = "virtual_rescan_turn";
constexpr int RESCAN_MOVES = -1;

enum virtual_rescan_error {
    VIRTUAL_RESCAN_OK = 0,
    VIRTUAL_RESCAN_ERR_BUSY = 1,     // another change of the job runs
    VIRTUAL_RESCAN_ERR_EMBEDDED = 4, // the user's script made no picture
    VIRTUAL_RESCAN_ERR_IMAGE = 5,
    VIRTUAL_RESCAN_ERR_STOPPED = 6,
    VIRTUAL_RESCAN_ERR_AWAY = 7, // the job cannot be reached
};

struct virtual_rescan_result {
    virtual_rescan_error error = VIRTUAL_RESCAN_OK; // else the job is as it was
    int pages = 0, last = 0;                        // the slot of the last one
    std::string reason = {};                        // of an error, for the user
};

// For a thread that may take its time.
virtual_rescan_result virtual_rescan_make(const std::shared_ptr<img_store> &store,
                                          const virtual_rescan &rescan, const std::stop_token &stop = {});
// The same, and the status line tells how it goes, and of errors.
virtual_rescan_result virtual_rescan_run(const std::shared_ptr<img_store> &store,
                                         const virtual_rescan &rescan, const std::stop_token &stop = {});

// Calls the function of a user's script that makes the picture `result`, a BigTIFF file, of an area of
// `source`. Gives what went wrong; empty: nothing. The script lies in the files of the job, which no window
// has to have open. Whoever runs scripts sets it.
extern std::function<std::string(const std::string &job_files, const std::string &function,
                                 const drx_area &area, const std::string &source, const std::string &result,
                                 const std::stop_token &stop)>
    embedded_exec_view_tool;
