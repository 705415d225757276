#include "img-window/clv_img_mng_members.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "image/clv_img_check.h"
#include "img-window/clv_img_view.h"
#include "pages/clv_img_cmd.h"
#include "view/clv_view.h"
#include "view/tool.h"

#include <thread>

// Bar codes and texts that are read from new pages, for their index values. Some pages are read at a time;
// later ones go on from earlier ones, so what was found is stored in the order of the pages.

namespace
{

// The zones of a mask, as they lie on this page.
tool_parlist zones_on(const std::string &mask, const std::string &image)
{
    const clv_img_header header = clv_img_check_get_wh(image.c_str());
    const view_size size = {header.width, header.height};
    tool_root tools;
    tool_root_set_space(tools, {.full = size, .shown = size}, true);
    tools.has_picture = size.width > 0;
    tool_set_save_str(tools, mask.c_str(), true);
    return tool_gen_parlist(tools, {.flags = TOOL_PARLIST_FLAG_AFTER_SCAN});
}

// From the page as it was scanned, on which they lie, whatever becomes of it meanwhile.
clv_img_mng::read_page read_zones_of(const img_store &job, int slot, const std::stop_token &stop)
{
    clv_img_mng::read_page page = {slot, img_zones_unread(job, slot).since, {}};
    for (int version = -1; page.since && version != job.entry(slot).version && !stop.stop_requested();) {
        const img_list_entry entry = job.entry(slot);
        version = entry.version;
        const std::string mask = entry.flags & PLACEHOLDER_PRESENT ? "" : img_page_get_mask(job, slot, 0),
                          image = job.paths.file(IMAGE_FILE, img_page_id(slot, entry), version ? 0 : -1);
        const tool_parlist zones = mask.empty() ? tool_parlist() : zones_on(mask, image);
        page.zones = zones.empty() ? std::vector<after_scan_zone>() : after_scan_read(image, zones, stop);
    }
    return page;
}

std::vector<clv_img_mng::read_page> read_pages(const img_store &job, const std::vector<int> &slots,
                                               const std::stop_token &stop)
{
    std::vector<clv_img_mng::read_page> pages(slots.size());
    std::vector<std::jthread> threads; // their end is waited for
    for (size_t i = 0; i < slots.size(); ++i)
        threads.emplace_back([&, i] { pages[i] = read_zones_of(job, slots[i], stop); });
    threads.clear();
    return pages;
}

// "3, 5-7"
std::string text_of(const std::vector<int> &positions)
{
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

} // namespace

// ---- which pages ----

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
    constexpr size_t AT_ONCE = 4;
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
    for (int slot = first; reading.size() < AT_ONCE && unread.erase(slot);
         slot = file_list_next(*store->list, slot))
        reading.push_back(slot);
    const auto at_work = std::make_shared<running>(ACTIVE_FINISHING, store->paths.capture);
    zones.run(
        [job = store, slots = reading](const std::stop_token &stop) { return read_pages(*job, slots, stop); },
        [this, at_work](const std::vector<read_page> &pages) {
            const std::shared_ptr<img_store> job = store;
            for (const read_page &page : pages) {
                store_read(page);
                if (is_gone(self) || store != job)
                    return;
            }
            reading.clear();
            tell_unread();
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

void clv_img_mng::tell_failed(const std::vector<after_scan_zone> &read) const
{
    for (const after_scan_zone &zone : read)
        if (zone.failed)
            tell(zone.text.c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_ERROR);
    for (const auto &[variable, text] : after_scan_results(read))
        if (store &&
            (!names->has_page_index() || !names->uses(variable))) // no pop-up: each page would bring one
            tell(clv_strdup_printf(
                     lang_get_string_fmt("img_mng", "Read: %s. No index field has the variable %s"),
                     clv_str_one_line(text).c_str(), variable.c_str())
                     .c_str(),
                 CLV_STATUS_DISPLAY | CLV_STATUS_WARNING);
}

void clv_img_mng::store_read(const read_page &page)
{
    const std::shared_ptr<img_store> job = store;
    tell_failed(page.zones);
    if (names->has_page_index()) {
        write_forms_of(page.slot);
        if (is_gone(self) || store != job)
            return;
        read_position = img_position_of(*store, page.slot, read_position + 1);
        if (!read_position) // deleted meanwhile
            return;
        const std::string values =
            img_put_place(store->paths, PUT_CMD, img_page_id(page.slot, store->entry(page.slot)));
        if (!clv_exists(values.c_str()))
            names->work_out(page.slot, read_position);
        if (img_zones_store(*store, page.slot, page.since, after_scan_results(page.zones)) != 0)
            return (void)tell(lang_get_string("img_mng", "What was read from the page cannot be stored."),
                              CLV_STATUS_DISPLAY | CLV_STATUS_ERROR);
        names->work_out(page.slot, read_position);
        // Behind an inserted page are older ones, which go on from its values.
        if (const int next = file_list_next(*store->list, page.slot);
            next > 0 && !(store->entry(next).flags & ZONES_UNREAD))
            file_list_set_nth_by_pos(*store->list, next);
    } else if (img_zones_unread(*store, page.slot).since == page.since) {
        img_zones_forget(*store, page.slot);
    }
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
    tell_failed(read);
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
        img_zones_store(*store, slot, img_zones_unread(*store, slot).since, values) != 0)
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
    std::vector<int> positions;
    int near = 0;
    for (const int slot : left)
        if ((near = img_position_of(*store, slot, near + 1)))
            positions.push_back(near);
    std::ranges::sort(positions);
    if (!positions.empty())
        tell_error((lang_get_string("img_mng", "The bar codes and texts of these pages were not read:") +
                    ('\n' + text_of(positions)))
                       .c_str());
}
