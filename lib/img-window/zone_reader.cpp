/*
 * Has bar codes and texts read from the pages of the open job by a worker, and stores what comes
 * back. A slot waits in unread_, moves to reading_ when read() forms a batch, and is stored by
 * have_read(), which then calls read() for the next batch. When nothing waits any more,
 * clear_flags() takes the unread marks off the job. The finishing_ marker announces the work under
 * the job's path, and finish() waits until no such marker is left there.
 */
#include "img-window/zone_reader.h"

#include "dialog/wait_for.h"
#include "foundation/clv_str.h"
#include "img-window/clv_img_mng_members.h"
#include "pages/clv_img_cmd.h"

#include <algorithm>

// ---- which pages ----

std::string zone_reader::positions_of(const std::set<int> &slots) const
{
    // A slot that is no longer in the list has position 0 and drops out, so deleted pages are not
    // named.
    std::vector<int> positions;
    for (const int slot : slots)
        if (const int position = file_list_position(*manager_.store->list, slot))
            positions.push_back(position);
    return img_positions_text(positions);
}

// positions_of needs an open job. close() empties the set, and the test keeps a call without a job
// away from the null store.
std::string zone_reader::empty_pages() const { return empty_.empty() ? "" : positions_of(empty_); }

void zone_reader::expect() { finishing_.emplace(ACTIVE_FINISHING, manager_.store->paths.capture); }

void zone_reader::find()
{
    // The callback holds this marker, so the job counts as busy during the search even while
    // finishing_ is empty.
    const auto at_work = std::make_shared<running>(ACTIVE_FINISHING, manager_.store->paths.capture);
    // The task has its own reference to the store, which therefore outlives a change of job in the
    // manager.
    worker_.run([job = manager_.store](const std::stop_token &) { return img_zones_pages(*job); },
                [this, at_work](const std::vector<int> &pages) {
                    // The slots and knows_all_ have to be set before read(): with nothing to read
                    // it goes straight on to clear_flags(), which uses both.
                    std::ranges::for_each(pages, [this](int slot) { await(slot); });
                    knows_all_ = true;
                    read();
                });
}

bool zone_reader::await(int slot)
{
    const img_store &job = *manager_.store;
    if (!(job.entry(slot).flags & ZONES_UNREAD))
        return false;
    // `since` is the change from which the page is unread; 0 beside a set flag means that it has
    // been read already.
    const int since = img_zones_unread(job, slot).since;
    if (!since)
        were_read_.insert(slot); // the program ended before its flag went
    // The same change is queued once. With since 12 the first call finds 0 in awaited_ and queues
    // the slot, a second call finds 12 and returns false, and a later change 15 queues it again.
    if (!since || std::exchange(awaited_[slot], since) == since)
        return false;
    unread_.insert(slot);
    manager_.take_mask(slot);
    return true;
}

// ---- reading ----

void zone_reader::read()
{
    const std::shared_ptr<img_store> job = manager_.store;
    // While a batch is out nothing new starts. have_read() calls again, so slots that were added
    // meanwhile are not forgotten.
    if (!job || !reading_.empty())
        return;
    // This comes before the test for loading, so that finish() waits for the pages even when their
    // reading has to be put off.
    if (!unread_.empty() && !finishing_)
        expect();
    if (manager_.is_loading) // the index values of all pages are being worked out
        return;
    if (unread_.empty()) {
        finishing_.reset();
        return clear_flags();
    }
    // Goes back from the lowest unread slot to the start of its unbroken run of unread pages. If
    // the pages lie as slots 4, 9, 2 and all are unread, it starts at 2, passes 9 and ends at 4.
    int first = *unread_.begin();
    for (size_t i = 0; i < unread_.size(); ++i)
        if (const int before = file_list_prev(*job->list, first); unread_.contains(before))
            first = before;
        else
            break;
    // The batch ends at its full size or at the first page that is not unread. The size is tested
    // before the erase; the other way round a slot would leave unread_ without entering the batch.
    for (int slot = first; reading_.size() < PAGE_ZONES_AT_ONCE && unread_.erase(slot);
         slot = file_list_next(*job->list, slot))
        reading_.push_back(slot);
    const auto at_work = std::make_shared<running>(ACTIVE_FINISHING, job->paths.capture);
    worker_.run(
        [job, slots = reading_](const std::stop_token &stop) { return page_zones_read(*job, slots, stop); },
        [this, at_work](const std::vector<page_zones> &pages) { have_read(pages); });
}

void zone_reader::have_read(const std::vector<page_zones> &pages)
{
    // Holding the old store also keeps its address in use, so the comparison below cannot take a
    // new job for it.
    const std::shared_ptr<img_store> job = manager_.store;
    for (const page_zones &page : pages) {
        store(page);
        if (is_gone(manager_.self) || manager_.store != job)
            return;
    }
    // Cleared only after all pages are stored: until then a call of read() from within finds the
    // batch still out and does nothing.
    reading_.clear();
    if (is_awaited_)
        tell_left();
    if (unread_.empty() && !(manager_.activity() & ACTIVE_WORK))
        manager_.remind();
    manager_.follow_soon();
    read();
}

// What was typed on show is in the page's file, perhaps half a word: nothing that is read takes its place.
// False: its job has been closed meanwhile.
bool zone_reader::write_forms_of(int slot)
{
    const std::shared_ptr<img_store> job = manager_.store;
    // The old value is put back rather than false, since a refresh may be going on around this
    // call.
    const bool was_refreshing =
        std::exchange(manager_.is_refreshing, true); // who is asked now keeps his pages
    std::ranges::for_each(manager_.index_forms_of(slot), clv_img_cmd_write);
    manager_.is_refreshing = was_refreshing;
    return !is_gone(manager_.self) && manager_.store == job;
}

// In the status line: a pop-up for each page would keep everybody.
void zone_reader::tell(const std::vector<after_scan_zone> &zones, int slot)
{
    const auto warn = [this](const std::string &text) {
        manager_.tell(text.c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_WARNING);
    };
    // Judged afresh at each reading: a page leaves the set when its zones now give something.
    // Failed zones do not put it there.
    empty_.erase(slot);
    for (const after_scan_zone &zone : zones)
        if (zone.failed) {
            manager_.tell(zone.text.c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_ERROR);
        } else if (zone.typ && zone.text.empty()) {
            empty_.insert(slot);
            warn(clv_strdup_printf(zone.typ == AFTER_SCAN_BARCODE
                                       ? lang_get_string_fmt("img_mng", "Page %s: no bar code found for %s")
                                       : lang_get_string_fmt("img_mng", "Page %s: no text found for %s"),
                                   positions_of({slot}).c_str(), zone.variable.c_str()));
        }
    for (const auto &[variable, text] : after_scan_results(zones))
        if (manager_.store && (!manager_.names->has_page_index() || !manager_.names->uses(variable)))
            warn(clv_strdup_printf(
                lang_get_string_fmt("img_mng", "Read: %s. No index field has the variable %s"),
                clv_str_one_line(text).c_str(), variable.c_str()));
}

void zone_reader::store(const page_zones &page)
{
    // The forms go first, because that step can end with the job closed; the position is looked up
    // only afterwards.
    if (!write_forms_of(page.slot))
        return;
    const std::shared_ptr<img_store> job = manager_.store;
    const int found_at = file_list_position(*job->list, page.slot);
    if (!found_at || !page.since) { // deleted, or it was when its turn came: it may come back, or be back
        // Without this, await() would find the same change in awaited_ and refuse to queue the
        // page again.
        awaited_.erase(page.slot);
        await(page.slot);
        return;
    }
    tell(page.zones, page.slot);
    if (img_zones_take(*job, *manager_.names, found_at, page.slot, page.since, after_scan_results(page.zones),
                       after_scan_failed(page.zones)) != 0)
        return (void)manager_.tell(
            lang_get_string("img_mng", "What was read from the page cannot be stored."),
            CLV_STATUS_DISPLAY | CLV_STATUS_ERROR);
    if (img_zones_unread(*job, page.slot).since) // a zone failed: whoever finalizes the job tries it again
        knows_all_ = false;
    else
        were_read_.insert(page.slot);
}

void zone_reader::store(int slot, const std::vector<after_scan_zone> &zones)
{
    const std::shared_ptr<img_store> job = manager_.store;
    if (!job)
        return;
    tell(zones, slot);
    const auto values = after_scan_results(zones);
    // The flag itself stays until clear_flags() takes it away together with others.
    if (job->entry(slot).flags & ZONES_UNREAD)
        were_read_.insert(slot);
    if (!manager_.names->has_page_index())
        return img_zones_forget(*job, slot);
    file_list_nth(*job->list, manager_.count()); // from now on the page has a file for them
    if (!write_forms_of(slot))
        return;
    // Values come first; if they cannot be stored, the zones are not recorded as read. With no
    // values at all the failed ones are still recorded.
    if ((!values.empty() && img_page_set_results(*job, slot, values) != 0) ||
        img_zones_store(*job, slot, img_zones_unread(*job, slot).since, values, after_scan_failed(zones)) !=
            0)
        manager_.tell_error(lang_get_string("img_mng", "What was read from the page cannot be stored."));
    if (is_gone(manager_.self) || manager_.store != job)
        return;
    // The files have new values now, so the open forms of this page must load them again.
    std::ranges::for_each(manager_.index_forms_of(slot), clv_img_cmd_read);
    file_list_set_nth_by_pos(*job->list, slot); // later pages may go on from these values
    manager_.refresh();
    read();
}

// The flags of pages that have been read go together, when nobody else changes the job.
void zone_reader::clear_flags()
{
    const std::shared_ptr<img_store> &job = manager_.store;
    if (!job || !unread_.empty() || !reading_.empty() || manager_.activity() & (ACTIVE_WORK | ACTIVE_LOADING))
        return;
    // With every unread page known and none left, the job's own mark can go, even if no single
    // slot was collected here.
    const bool was_last = knows_all_ && job->head().flags & PAGES_UNREAD;
    // If clearing does not succeed, the slots stay collected for the next call.
    if ((was_last || !were_read_.empty()) &&
        img_zones_clear(job, {were_read_.begin(), were_read_.end()}, knows_all_))
        were_read_.clear();
}

// ---- the job is left ----

bool zone_reader::finish()
{
    if (!manager_.store)
        return true;
    // A copy, because the wait goes on while the windows live, and the store may be replaced
    // meanwhile.
    const std::string job = manager_.store->paths.capture;
    const auto is_done = [&job] { return !(activities(job) & ACTIVE_FINISHING); };
    if (is_done())
        return true;
    is_awaited_ = true;
    tell_left();
    const bool done = wait_for([&is_done](const std::stop_token &stop) { activity_wait(is_done, stop); });
    is_awaited_ = false;
    if (is_gone(manager_.self))
        return false;
    manager_.tell_ready();
    if (!done && manager_.store)
        give_up();
    return done && !is_gone(manager_.self);
}

void zone_reader::tell_left() const
{
    // Both the waiting pages and the batch at work count; 0 is possible while find() is still
    // searching, and then no number is shown.
    const int left = static_cast<int>(unread_.size() + reading_.size());
    manager_.tell_working(
        left ? clv_strdup_printf(
                   lang_get_string_fmt("img_mng",
                                       "Bar codes and texts are being read, pages left: %d (Abort ESC)"),
                   left)
             : lang_get_string("img_mng", "Bar codes and texts are being read (Abort ESC)"));
}

// Until they are read, their tools lie on them.
void zone_reader::give_up()
{
    worker_.stop();
    // Waiting and half-done pages are reported together, as nothing of the batch at work has been
    // stored.
    std::set<int> left = std::exchange(unread_, {});
    left.insert(reading_.begin(), reading_.end());
    reading_.clear();
    finishing_.reset();
    knows_all_ = false;
    if (const std::string pages = positions_of(left); !pages.empty())
        manager_.tell_error(
            lang_get_string("img_mng", "The bar codes and texts of these pages were not read:") +
            ('\n' + pages));
}

void zone_reader::close()
{
    // The order matters: clear_flags() does nothing while slots wait or are being read. Emptying
    // the lists first would make unread pages look finished, and find() would miss them at the
    // next opening.
    worker_.stop();
    clear_flags();
    awaited_.clear();
    unread_.clear();
    reading_.clear();
    finishing_.reset();
    were_read_.clear();
    empty_.clear();
    knows_all_ = false;
}
