#include "img-window/clv_img_mng_members.h"

#include "foundation/clv_str.h"
#include "pages/clv_img_cmd.h"

// Bar codes and texts that are read from new pages, for their index values. Some pages are read at a time;
// later ones go on from earlier ones, so what was found is stored in the order of the pages.

// ---- which pages ----

std::string clv_img_mng::positions_of(const std::set<int> &slots) const
{
    std::vector<int> positions;
    int near = 0;
    for (const int slot : slots)
        if ((near = img_position_of(*store, slot, near + 1)))
            positions.push_back(near);
    std::ranges::sort(positions);
    std::string text;
    for (size_t first = 0, next; first < positions.size(); first = next) {
        for (next = first + 1; next < positions.size() && positions[next] == positions[next - 1] + 1;)
            ++next;
        text += (text.empty() ? "" : ", ") + std::to_string(positions[first]);
        if (next > first + 1)
            text += '-' + std::to_string(positions[next - 1]);
    }
    return text;
}

// Those that were left unread when the job was closed, in whatever way.
void clv_img_mng::find_unread()
{
    const auto at_work = std::make_shared<running>(ACTIVE_FINISHING, store->paths.capture);
    zones.run([job = store](const std::stop_token &) { return img_zones_pages(*job); },
              [this, at_work](const std::vector<int> &pages) {
                  std::ranges::for_each(pages, [this](int slot) { await_page(slot); });
                  knows_unread = true;
                  read_zones();
              });
}

// False: there is nothing new to read.
bool clv_img_mng::await_page(int slot)
{
    if (!(store->entry(slot).flags & ZONES_UNREAD))
        return false;
    const int since = img_zones_unread(*store, slot).since;
    if (!since)
        were_read.insert(slot); // the program ended before its flag went
    if (!since || std::exchange(awaited[slot], since) == since)
        return false;
    unread.insert(slot);
    take_mask(slot);
    return true;
}

// ---- reading ----

void clv_img_mng::read_zones()
{
    if (!store || !reading.empty())
        return;
    if (!unread.empty() && !finishing)
        finishing.emplace(ACTIVE_FINISHING, store->paths.capture);
    if (is_loading) // the index values of all pages are being worked out
        return;
    if (unread.empty()) {
        finishing.reset();
        return clear_unread();
    }
    int first = *unread.begin();
    for (size_t i = 0; i < unread.size(); ++i)
        if (const int before = file_list_prev(*store->list, first); unread.contains(before))
            first = before;
        else
            break;
    for (int slot = first; reading.size() < PAGE_ZONES_AT_ONCE && unread.erase(slot);
         slot = file_list_next(*store->list, slot))
        reading.push_back(slot);
    const auto at_work = std::make_shared<running>(ACTIVE_FINISHING, store->paths.capture);
    zones.run([job = store,
               slots = reading](const std::stop_token &stop) { return page_zones_read(*job, slots, stop); },
              [this, at_work](const std::vector<page_zones> &pages) {
                  const std::shared_ptr<img_store> job = store;
                  for (const page_zones &page : pages) {
                      store_read(page);
                      if (is_gone(self) || store != job)
                          return;
                  }
                  reading.clear();
                  tell_unread();
                  if (unread.empty() && !(activity() & ACTIVE_WORK))
                      remind();
                  follow_soon();
                  read_zones();
              });
}

// What was typed on show is in the page's file, perhaps half a word: nothing that is read takes its place.
void clv_img_mng::write_forms_of(int slot)
{
    const bool was_refreshing = std::exchange(is_refreshing, true); // who is asked now keeps his pages
    std::ranges::for_each(index_forms_of(slot), clv_img_cmd_write);
    is_refreshing = was_refreshing;
}

// In the status line: a pop-up for each page would keep everybody.
void clv_img_mng::tell_zones(const std::vector<after_scan_zone> &read, int slot)
{
    empty.erase(slot);
    for (const after_scan_zone &zone : read)
        if (zone.failed) {
            tell(zone.text.c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_ERROR);
        } else if (zone.typ && zone.text.empty()) {
            empty.insert(slot);
            tell(clv_strdup_printf(zone.typ == AFTER_SCAN_BARCODE
                                       ? lang_get_string_fmt("img_mng", "Page %s: no bar code found for %s")
                                       : lang_get_string_fmt("img_mng", "Page %s: no text found for %s"),
                                   positions_of({slot}).c_str(), zone.variable.c_str())
                     .c_str(),
                 CLV_STATUS_DISPLAY | CLV_STATUS_WARNING);
        }
    for (const auto &[variable, text] : after_scan_results(read))
        if (store && (!names->has_page_index() || !names->uses(variable)))
            tell(clv_strdup_printf(
                     lang_get_string_fmt("img_mng", "Read: %s. No index field has the variable %s"),
                     clv_str_one_line(text).c_str(), variable.c_str())
                     .c_str(),
                 CLV_STATUS_DISPLAY | CLV_STATUS_WARNING);
}

void clv_img_mng::store_read(const page_zones &page)
{
    const std::shared_ptr<img_store> job = store;
    write_forms_of(page.slot);
    if (is_gone(self) || store != job)
        return;
    const int found_at = img_position_of(*store, page.slot, read_position + 1);
    if (!found_at || !page.since) { // deleted, or it was when its turn came: it may come back, or be back
        awaited.erase(page.slot);
        await_page(page.slot);
        return;
    }
    read_position = found_at;
    tell_zones(page.zones, page.slot);
    if (img_zones_take(*store, *names, found_at, page.slot, page.since, after_scan_results(page.zones),
                       after_scan_failed(page.zones)) != 0)
        return (void)tell(lang_get_string("img_mng", "What was read from the page cannot be stored."),
                          CLV_STATUS_DISPLAY | CLV_STATUS_ERROR);
    if (img_zones_unread(*store, page.slot).since) // a zone failed: whoever finalizes the job tries it again
        knows_unread = false;
    else
        were_read.insert(page.slot);
}

// The flags of pages that have been read go together, when nobody else changes the job.
void clv_img_mng::clear_unread()
{
    if (!store || !unread.empty() || !reading.empty() || activity() & (ACTIVE_WORK | ACTIVE_LOADING))
        return;
    const bool was_last = knows_unread && store->head().flags & PAGES_UNREAD;
    if ((was_last || !were_read.empty()) &&
        img_zones_clear(store, {were_read.begin(), were_read.end()}, knows_unread))
        were_read.clear();
}

// What the user has asked for at a page takes the place of what stood there.
void clv_img_mng::store_zones(int slot, const std::vector<after_scan_zone> &read)
{
    tell_zones(read, slot);
    const auto values = after_scan_results(read);
    const std::shared_ptr<img_store> job = store;
    if (!job)
        return;
    if (store->entry(slot).flags & ZONES_UNREAD)
        were_read.insert(slot);
    if (!names->has_page_index())
        return img_zones_forget(*store, slot);
    file_list_nth(*store->list, count()); // from now on the page has a file for them
    write_forms_of(slot);
    if (is_gone(self) || store != job)
        return;
    if ((!values.empty() && img_page_set_results(*store, slot, values) != 0) ||
        img_zones_store(*store, slot, img_zones_unread(*store, slot).since, values,
                        after_scan_failed(read)) != 0)
        tell_error(lang_get_string("img_mng", "What was read from the page cannot be stored."));
    if (is_gone(self) || store != job)
        return;
    std::ranges::for_each(index_forms_of(slot), clv_img_cmd_read);
    file_list_set_nth_by_pos(*store->list, slot); // later pages may go on from these values
    refresh();
    read_zones();
}

// ---- the job is left ----

void clv_img_mng::tell_unread() const
{
    const int left = static_cast<int>(unread.size() + reading.size());
    const std::string text =
        left ? clv_strdup_printf(
                   lang_get_string_fmt("img_mng",
                                       "Bar codes and texts are being read, pages left: %d (Abort ESC)"),
                   left)
             : lang_get_string("img_mng", "Bar codes and texts are being read (Abort ESC)");
    if (is_finishing)
        tell_working(text);
}

// They are read when the job is opened again. Until then their tools lie on them.
void clv_img_mng::give_up_unread()
{
    zones.stop();
    std::set<int> left = std::exchange(unread, {});
    left.insert(reading.begin(), reading.end());
    reading.clear();
    finishing.reset();
    knows_unread = false;
    if (const std::string pages = positions_of(left); !pages.empty())
        tell_error(lang_get_string("img_mng", "The bar codes and texts of these pages were not read:") +
                   ('\n' + pages));
}
