#pragma once

#include "quickscan/pad_list.h"
#include "quickscan/pad_session.h"

#include <array>
#include <set>

// How captured pages become files under the names that the user has given their views.

struct pad_save_file {
    size_t page = 0; // in the list
    std::string name = {}, from = {}, to = {};
    bool replaces = false;    // a file that is there
    bool is_proposed = false; // the name: it goes on when somebody else takes that one meanwhile
    bool is_saved = false;
    std::string error = {};  // why not; empty: nobody has tried
    std::string record = {}; // pad_record.h
};

// What pages are called. The first one of each view gets the name that the session has for it: as it is when
// the user has chosen it, else the next one that no file has. From there the names go on, and never to one
// that is taken.
class pad_naming
{
public:
    pad_naming(const pad_session &session, bool is_chosen);
    pad_save_file next(size_t view, int format); // without `page` and `from`. Asks the disk

private:
    std::string directory_;
    pad_session_names names_;
    std::array<bool, std::tuple_size_v<pad_session_names>> stays_;
    std::set<std::string> given_;
};

// All pages that are not saved yet; when all are, all once more. Asks the disk.
std::vector<pad_save_file> pad_save_plan(const pad_list &pages, const pad_session &session, bool is_chosen);
// The names that such a plan begins with, for the user to choose.
pad_session_names pad_save_propose(const pad_list &pages, const pad_session &session);
// Those of the pages to come, once the files are saved. One that is not keeps its name.
pad_session_names pad_save_names_after(const pad_list &pages, const std::vector<pad_save_file> &files,
                                       pad_session_names names);

// What stands in the way: files that are there and would be replaced, and those that cannot be.
struct pad_save_obstacles {
    std::vector<std::string> existing, locked;
};
pad_save_obstacles pad_save_check(const std::vector<pad_save_file> &files);

// A file that `replaces` another one does so whole, or not at all. `moves`: the captured files themselves go
// there. May take as long as the disk.
void pad_save(std::vector<pad_save_file> &files, bool moves);
// Afterwards: what has been saved counts as such.
void pad_list_saved(pad_list &pages, const std::vector<pad_save_file> &files, bool moves);
