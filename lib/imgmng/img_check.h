#pragma once

#include "foundation/clv_dir.h"
#include "imgmng/img_store.h"

#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

// What is looked at, in the background, when a job has been opened. Lists of older versions are brought up to
// date, and pages whose rescan an older version left half done come back.

enum img_check_error { IMG_CHECK_READY = 0, IMG_CHECK_LOST = 3 }; // LOST: no version of the page has a file
struct img_check_entry {
    int error, slot;
};
std::vector<img_check_entry> img_list_check(const std::shared_ptr<img_store> &store,
                                            const std::stop_token &stop = {}, bool force = false);
std::string img_check_list_print(const std::vector<img_check_entry> &problems); // for the log

// The files of the pages that should be there and are not, each with a button that leads to its page. `mask`:
// of IMAGE_PRESENT, PREVIEW_PRESENT and SPECIAL_PRESENT.
std::vector<dir_check_entry> file_list_check_files_presence(const img_store &store, uint32_t mask,
                                                            const std::stop_token &stop = {});
