#pragma once

#include "imgmng/img_transaction.h"

#include <memory>
#include <stop_token>
#include <string>
#include <vector>

// Pages from files: pictures, TIFF files with a page for each of theirs, and packages that another job has
// sent. What has been counted stays, whatever happens to the next pages.

struct img_import_job {
    std::vector<std::string> files;
    img_place place = {};
    bool move = false; // each file goes once all of it has arrived
};
struct img_import_failure {
    std::string file;
    int pages; // of it that arrived all the same
};
struct img_import_result {
    int pages = 0;
    std::vector<img_import_failure> failed; // files that are not, or not whole, in the job; a stop adds none
    int last = 0;                           // the slot of the last page that arrived
    img_place next = {};                    // where one behind it goes
    // The last failed file is a picture of a kind that nobody can read, and ended the import. Whoever asks
    // the user may go on behind it.
    bool is_unsupported = false;
    size_t files = 0; // that were looked at, the failed ones too
};
img_import_result img_import(const std::shared_ptr<img_store> &store, const img_import_job &job,
                             const std::stop_token &stop = {});

// A copy of the page behind it. Its slot, or 0.
int img_duplicate(const std::shared_ptr<img_store> &store, int slot, const std::stop_token &stop = {});
