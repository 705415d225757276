#pragma once

#include "group.h"

#include <memory>

// What the end of the session finds unsaved waits for the next one, beside the source that it was made of:
// what differs is the user's own. Each window leaves a file of its own.

struct unsaved_work {
    std::string file;        // remove it when the work is saved
    std::string source_text; // as it was when the user began
    std::unique_ptr<group_t> before, mine;
};
std::vector<unsaved_work> unsaved_read(const std::string &source); // the oldest first
// The file; empty: it could not be written.
std::string unsaved_write(const std::string &source, const std::string &source_text, const group_t &mine);
