#pragma once

enum img_mng_put_mode {
    PUT_APPEND = 1,
    PUT_INSERT = 2,         // beside the current page, one behind the other
    PUT_REPLACE = 3,        // in place of the current page, then of those that follow, then at the end
    PUT_INSERT_DELETED = 4, // as PUT_INSERT
    PUT_VIRTUAL_RESCAN = 5, // the current page gets a new version; further results follow it as new pages
};

// Where the next pages of a job go, whoever brings them.
struct img_place {
    int mode = PUT_APPEND; // img_mng_put_mode
    int slot = 0;          // of the current page; 0: behind the last one
    bool before = false;   // the first page that is inserted goes before that one
    bool asks = false;     // the user says whether it does: no page could go first otherwise
};
