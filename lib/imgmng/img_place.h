#pragma once

#include <optional>

enum img_mng_put_mode {
    PUT_APPEND = 1,
    PUT_INSERT = 2,         // beside the current page, one behind the other
    PUT_REPLACE = 3,        // in place of the current page, then of those that follow, then at the end
    PUT_INSERT_DELETED = 4, // as PUT_INSERT
    PUT_VIRTUAL_RESCAN = 5, // the current page gets a new version; further results follow it as new pages
};

// A page as somebody has seen it. No later one gets its slot, however the list changes; but the same page may
// have been replaced or scanned anew since, and is another one then.
struct img_seen {
    int slot = 0;                       // 0: none
    std::optional<int> brought_by = {}; // as img_list_entry has it; without it any picture is meant

    img_seen(int its_slot = 0, std::optional<int> picture = {}) : slot(its_slot), brought_by(picture) {}
    bool operator==(const img_seen &) const = default;
};

// Where the next pages of a job go, whoever brings them. Others may change the job before they come: a page
// that has gone has left its place, and one that has come for it stays.
struct img_place {
    int mode = PUT_APPEND;              // img_mng_put_mode
    int slot = 0;                       // of the current page; 0: behind the last one
    bool before = false;                // the first page that is inserted goes before that one
    bool asks = false;                  // the user says whether it does: no page could go first otherwise
    std::optional<int> brought_by = {}; // PUT_REPLACE: only this picture goes, see img_seen
    // PUT_REPLACE goes on with pictures that were there after so many changes of the job (trans_count):
    // others have brought theirs since. 0: with all.
    int changes = 0;

    img_seen seen() const { return {slot, brought_by}; }
};
