#pragma once

#include "imgmng/img_store.h"

#include <string>
#include <utility>
#include <vector>

class img_names;

// Bar codes and texts that are still to be read from pages, for their index values. That a page waits comes
// into the job with the page: its entry has the flag ZONES_UNREAD, and its ".vr" file, beside the tools that
// lie on it, the fields that they fill. These are empty until then. Nobody but the reader has to ask: the
// flag may stay a while after the page has been read.
//
// A page that comes behind such a one waits with it, since it goes on from its values.

struct img_unread {
    int since = 0; // the change of the job that brought the picture; 0: nothing is to be read; -1: who knows
    // The fields, each with what stood there when the picture of its page was replaced.
    std::vector<std::pair<std::string, std::string>> fields = {};
};

img_unread img_zones_unread(const img_store &store, int slot);
std::vector<int> img_zones_pages(const img_store &store); // that have the flag, in their order
// Of a job that nobody has to have open: the slots of those that do wait.
std::vector<int> img_zones_waiting(const std::string &capture_directory);

// What was found on that picture, of several values of a field the last one. What somebody has written there
// meanwhile stays; a field without either goes on from the page before. So pages come here in their order. 0,
// or 1 with the reason in the log: the page waits on. So it does for `failed`, fields whose zones could not
// be read, until somebody writes there.
int img_zones_store(const img_store &store, int slot, int since,
                    const std::vector<std::pair<std::string, std::string>> &found,
                    const std::vector<std::string> &failed = {});
// The same, and what the job's naming script makes of it. A job without index values only forgets that the
// page waited.
int img_zones_take(const img_store &store, img_names &names, int position, int slot, int since,
                   const std::vector<std::pair<std::string, std::string>> &found,
                   const std::vector<std::string> &failed = {});
void img_zones_forget(const img_store &store, int slot); // the job has no such fields
// Their flags go, of those that wait no more; `all`: no other page waits. False: not now.
bool img_zones_clear(const std::shared_ptr<img_store> &store, const std::vector<int> &slots,
                     bool all = false);

// ---- for who brings pages ----

std::vector<std::string> img_zones_fields(const std::string &mask); // that its zones fill
// Of these, what holds for this page alone: whoever copies the page brings it along.
std::vector<std::pair<std::string, std::string>> img_zones_own(const img_store &store, int slot);
img_unread img_zones_read(const std::string &vr_file);
// The text of a ".vr" file that says so, too. Empty: it cannot be read.
std::string img_zones_write(const std::string &vr_file, const img_unread &unread, const std::string &mask);
// The text of a page's file of index values without those of the fields, which get what stood there.
std::string img_zones_empty(const img_store &store, const std::string &values_file, img_unread &unread);
