#pragma once

#include "imgmng/img_transaction.h"
#include "scan/drx_scan.h"

#include <functional>
#include <span>

// What a scan brings goes into the open job, on the engine's thread: each sheet as soon as it is whole, with
// both sides and all parts, also when the scan is stopped by then. Of one that breaks off nothing enters:
// scanned again it would come twice, or take the places of the pages that follow.

enum scan_place_holders { PLACE_HOLDERS_NONE = 0, PLACE_HOLDERS_BEFORE = 1, PLACE_HOLDERS_AFTER = 2 };

enum scan_to_job_end {
    SCAN_TO_JOB_DONE,       // or the engine has told why not
    SCAN_TO_JOB_FULL,       // the job may not have more pages
    SCAN_TO_JOB_NOT_STORED, // the disk did not take a page; its files lie where they were scanned to
    SCAN_TO_JOB_GIVEN_UP,   // finalize deletes the job: the last sheet is missing
    SCAN_TO_JOB_BROKEN_OFF, // the last sheet is missing, though the scanner had taken it in
    SCAN_TO_JOB_AWAY,       // the job's disk is: the last sheet is missing
};

struct scan_to_job_result {
    scan_to_job_end end = SCAN_TO_JOB_DONE;
    size_t pages = 0;  // so many are in the job
    int last_slot = 0; // of the last one
};

// What has become of the job when it takes no page.
scan_to_job_end scan_to_job_trouble(const img_store &store, scan_to_job_end otherwise);

struct scan_to_job {
    std::shared_ptr<img_store> store = {};
    img_place place = {};                   // of the first page
    bool fills_place_holders = false;       // from the first one on; the run ends with the last
    int place_holders = PLACE_HOLDERS_NONE; // to go with each page
    int max_pages = 0;                      // of the job; 0: any number

    // The run is over, and nothing of it is open any more.
    std::function<void(const scan_to_job_result &result)> ended = {};
};

// Before each start: the engine's next run goes there. The callbacks for its files, sequences, images, the
// start and the stop are then taken. DRX_SCAN_RUNNING: a run is active.
int scan_to_job_follow(drx_scan_engine &engine, scan_to_job target);

// The same for pages that a window has scanned for itself. How many the job has taken: one that cannot be
// stored ends it, and those before it stay. `stored` hears of each as soon as it is there, by its number.
using scanned_page = std::vector<img_put>; // all its files
size_t scan_to_job_put(const std::shared_ptr<img_store> &store, img_place place,
                       std::span<const scanned_page> pages, const std::function<void(size_t)> &stored = {});

// The page came with others of its sheet, which a scan of both sides replaces, too.
bool scan_to_job_is_of_sheet(const img_store &store, int slot);
