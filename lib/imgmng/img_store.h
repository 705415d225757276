#pragma once

#include "imgmng/img_files.h"
#include "imgmng/img_place.h"
#include "scan/file_list.h"

#include <atomic>
#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <sys/types.h>
#include <utility>

// The pages of a job on disk: its capture directory with the page list. Several threads and programs may have
// the same job open; what changes pages takes turns, each in an img_work.
class img_store
{
public:
    const std::string job_name, job_files; // the folder of the active template's files
    const img_paths paths;
    const std::shared_ptr<file_list> list;

    // Hears of pages that were added or changed, on the thread that did it, after the commit; slot 0: many.
    // `mode`: so many pages have come, as that img_mng_put_mode says, one behind the other, the last one into
    // this slot. 0: none.
    std::function<void(int slot, int mode, int pages)> changed;
    // The tools that lie on each new page, as masks are saved, on the thread that brings it. Without it:
    // none.
    std::function<std::string()> new_page_mask;

    bool idle() const { return holder_ != HELD; } // nothing of this program changes pages
    bool is_given_up() const;                     // finalize deletes the job: it takes nothing more
    bool is_away() const;                         // its disk is, perhaps for a moment: nothing is lost
    // For work of which something has failed. True: the disk was away, and is there again. Waits for that, or
    // for a stop, and tells the user.
    bool comes_back(const std::stop_token &stop) const;
    img_list_head head() const;
    img_list_entry entry(int slot) const; // all 0: there is none
    bool has(const img_seen &page) const;

    img_store(std::string capture_directory, std::string files, std::shared_ptr<file_list> its_list);

private:
    friend class img_turn;
    const std::pair<dev_t, ino_t> above_; // the folder with the job's: not the empty mount point in its place
    enum turn_holder { NOBODY, HELD, HELD_ASIDE };
    mutable std::atomic<turn_holder> holder_ = NOBODY;
    mutable std::atomic<int> wanted_by_ = 0;
};

// Opens the job, and creates what is missing of it. What a program left half done is undone first; a lost
// list is made anew from the pages on the disk. Without a store, `error` tells the user why not; with one,
// what had to be repaired.
struct img_store_result {
    std::shared_ptr<img_store> store;
    std::string error = {};
};
img_store_result img_store_open(const std::string &capture_directory);
