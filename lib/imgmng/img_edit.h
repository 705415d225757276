#pragma once

#include "imgmng/img_place.h"
#include "imgmng/img_store.h"

#include <memory>
#include <optional>
#include <stop_token>
#include <vector>

// What an operator does with the pages of a job. All of it happens or nothing. Each returns 0; or 1, which
// changed nothing: another change runs, there is no such page, or the log tells what the disk would not do.

// The page goes to the place of the one deleted last, which is then gone for good.
int img_mng_del(const std::shared_ptr<img_store> &store, const img_seen &page);
// Brings that page back beside another one; with 0, into the empty list. `inserted`: its slot.
int img_mng_insert_deleted(const std::shared_ptr<img_store> &store, int beside, bool before,
                           int *inserted = nullptr);
bool img_mng_has_deleted(const img_store &store);

// With `wait` these three wait for their turn, until that is asked to stop.
using img_edit_wait = std::optional<std::stop_token>;
int img_mng_mark(const std::shared_ptr<img_store> &store, int slot, bool on, const img_edit_wait &wait = {});
// All pages between two positions of the list, at once. `first` 0: those behind the nearest page that is
// marked so already; without one none.
int img_mng_mark_pages(const std::shared_ptr<img_store> &store, int first, int last, bool on,
                       const img_edit_wait &wait = {});
// The page's entry tells searches what there is to do, as its notes say.
int img_mng_check_notes(const std::shared_ptr<img_store> &store, int slot, const img_edit_wait &wait = {});

// A page without a picture, where a later scan puts one. `user_name` is what the next page's name goes on
// from.
int img_mng_put_place_holder(const std::shared_ptr<img_store> &store, const img_place &place,
                             const std::string &user_name);

// Puts the pages in this order before or behind another one. Of those that others have deleted meanwhile none
// comes back, and where that one stood there is still a place.
int img_mng_move(const std::shared_ptr<img_store> &store, const std::vector<int> &slots, int beside,
                 bool before, const std::stop_token &stop = {});

// Takes back the last rescan of a page, and the pages that it has cut out beside this one. `stay`: of these,
// the slots of those that somebody has worked on since. A page that had no rescan stays as it is.
int img_mng_undo_version_files(const std::shared_ptr<img_store> &store, int slot,
                               std::vector<int> *stay = nullptr);
// Removes what lies between the page as it was scanned and as it is.
int img_mng_purge_version_files(const std::shared_ptr<img_store> &store, int slot);
