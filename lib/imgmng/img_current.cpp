/*
 * Keeps the current page, the mode and the newest page of a job under one mutex, and works out
 * from them where the next page goes. changed() and remove() report what happens to the list,
 * turn() and its relatives what people do, and next() answers without changing anything. The
 * private helpers take no lock themselves, so their callers must hold it, and must not call the
 * public methods meanwhile.
 */
#include "imgmng/img_current.h"

#include "imgmng/img_position.h"
#include "scan/img_list.h"

#include <algorithm>
#include <utility>

int img_current::page() const
{
    const std::lock_guard lock(mutex_);
    return page_;
}

int img_current::chosen() const
{
    const std::lock_guard lock(mutex_);
    return chosen_;
}

int img_current::mode() const
{
    const std::lock_guard lock(mutex_);
    return mode_;
}

// ---- where the next page goes ----

img_place img_current::beside(int slot) const
{
    return {.mode = PUT_INSERT, .slot = slot, .asks = slot && slot == file_list_first(*list_)};
}

// The page as it is now.
img_place img_current::replacing(int slot) const
{
    if (slot <= 0)
        return {.mode = PUT_REPLACE, .changes = changes_};
    const auto entry = img_list_record<img_list_entry>(file_list_get_data(*list_, slot));
    return {.mode = PUT_REPLACE, .slot = slot, .brought_by = entry.brought_by, .changes = changes_};
}

img_place img_current::next(int mode) const
{
    const std::lock_guard lock(mutex_);
    const int how = mode ? mode : mode_;
    // A single replacement asked for in another mode goes to the current page and does not walk on
    // through the job.
    const bool replaces = how == PUT_REPLACE && mode_ == PUT_REPLACE; // one page after the other
    if (gap_ && gap_->is_next && gap_->page == page_ && (replaces || how == PUT_INSERT))
        return gap_->place;
    if (how == PUT_INSERT)
        return beside(mode_ != PUT_APPEND && newest_ ? newest_ : page_);
    if (how != PUT_REPLACE)
        return {.mode = how, .slot = page_};
    // In this order: the page to which somebody has turned, a place holder that came last, or the
    // page that changed() chose as the following one.
    img_place place = !replaces || !newest_ ? replacing(page_) : waits_ ? replacing(newest_) : following_;
    // Whoever works at a page that already has its new picture keeps it, and the scan goes to the
    // next older one. The loop ends at the latest with slot 0, which is never in replaced_.
    while (replaces && works_ && replaced_.contains(place.slot))
        place = replacing(img_next_older(*list_, place.slot, changes_));
    return place;
}

img_place img_current::deleted() const
{
    const std::lock_guard lock(mutex_);
    return gap_ && gap_->page == page_ ? gap_->place : beside(page_);
}

// ---- pages come and go ----

void img_current::changed(int slot, int mode, int pages)
{
    const std::lock_guard lock(mutex_);
    has_changed_ = true;
    if (slot == 0) // pages may have moved
        gap_.reset();
    if (pages == 0 || (mode == PUT_VIRTUAL_RESCAN && pages == 1))
        return;
    gap_.reset();
    works_ = false;
    newest_ = slot;
    following_ = replacing(img_next_older(*list_, slot, changes_));
    waits_ = !mode;
    // Somebody at work keeps his page until his time is over; the newest one is remembered all the
    // same.
    if (!page_ || std::chrono::steady_clock::now() >= works_until_)
        page_ = slot;
    // `slot` is the last of the pages that came: with 3 pages, it and the two before it are
    // entered.
    for (int page = slot; mode == PUT_REPLACE && pages > 0 && page > 0; --pages) {
        replaced_.insert(page);
        page = file_list_prev(*list_, page);
    }
}

bool img_current::has_changed()
{
    const std::lock_guard lock(mutex_);
    return std::exchange(has_changed_, false);
}

void img_current::remove(int slot, int behind)
{
    const std::lock_guard lock(mutex_);
    // Asked before turn_to(), which may reset newest_.
    const bool had_just_come = slot == newest_;
    const int following = std::max(file_list_next(*list_, behind), 0); // of 0: the first one
    turn_to(following ? following : behind, false);
    gap_.reset();
    // When B of A, B, C is deleted, C becomes current and the gap lies behind A. When A goes,
    // `behind` is 0 and the gap lies before B. An empty list has no gap.
    if (page_)
        gap_ = {.page = page_,
                .place = {.mode = PUT_INSERT, .slot = behind ? behind : page_, .before = !behind},
                .is_next = had_just_come || mode_ == PUT_REPLACE};
}

// ---- what people and programs do ----

// With the page that the user sees.
void img_current::begin()
{
    newest_ = 0;
    changes_ = list_ ? img_list_record<img_list_head>(file_list_get_head_data(*list_)).trans_count : 0;
}

void img_current::turn_to(int slot, bool works)
{
    page_ = chosen_ = slot;
    if (newest_ != slot) // who looks at the newest page again does not want it replaced
        begin();
    works_ = works && replaced_.contains(slot);
}

void img_current::turn(int slot, bool works)
{
    const std::lock_guard lock(mutex_);
    turn_to(slot, works);
}

void img_current::stay(int slot)
{
    const std::lock_guard lock(mutex_);
    page_ = slot;
}

void img_current::choose()
{
    const std::lock_guard lock(mutex_);
    works_ = false;
}

void img_current::work(std::chrono::seconds time)
{
    const std::lock_guard lock(mutex_);
    works_until_ = std::max(works_until_, std::chrono::steady_clock::now() + time);
}

void img_current::set_mode(int mode)
{
    const std::lock_guard lock(mutex_);
    if (std::exchange(mode_, mode) == mode)
        return;
    // The deleted page can still come back to its place, but the next scan no longer goes there.
    if (gap_)
        gap_->is_next = false;
    begin();
    works_ = false;
    replaced_.clear();
}

void img_current::restore_mode(int mode)
{
    const std::lock_guard lock(mutex_);
    mode_ = mode;
}

void img_current::expect(unsigned program)
{
    const std::lock_guard lock(mutex_);
    works_until_ = {};
    program_ = program;
}

void img_current::follow(unsigned program)
{
    const std::lock_guard lock(mutex_);
    if (program && program == program_ && newest_)
        page_ = newest_;
}
