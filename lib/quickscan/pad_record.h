#pragma once

#include "quickscan/pad_list.h"

// What the disk knows of captured pages, so that no kill takes them. It lies in the working folder of their
// window:
//
//     page-000007        a page, from when it is whole until it is in good hands
//     page-000007.to     a link to the file that it is becoming
//     place-4711         a link to where captured files lie, if not here

// Before each scan whose files go with the window. Their names begin with this, and no others do: several may
// scan to one place.
std::string pad_record_begin(const std::string &folder, const std::vector<std::string> &places);
// Failure: in the log. The page has no record, and lives only as long as the program, then.
void pad_record_add(pad_list_entry &page, const std::string &folder, int number);
// Before it becomes this file: a kill on the way neither takes the page nor brings it twice.
void pad_record_save(const std::string &record, const std::string &to);
void pad_record_end(const std::string &record); // it is in good hands, or nobody wants it

// The pages that such a folder still holds, in the order of scanning.
pad_list pad_record_read(const std::string &folder);
// Captured files in other places go, but for those of these pages.
void pad_record_tidy(const std::string &folder, const pad_list &pages);
