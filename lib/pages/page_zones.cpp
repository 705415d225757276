/*
 * Reads the zones of waiting pages and stores the results as index values. read_one handles a
 * single page, page_zones_read gives each slot a thread of its own, and page_zones_finish works
 * through a whole job in groups. Only the reading is spread over threads: the results are stored
 * by the calling thread, in the order of the slots. The list is walked to its last page before the
 * reading and again after it, because later pages go on from values of earlier ones.
 */
#include "pages/page_zones.h"

#include "finalize/finalize_err.h"
#include "foundation/lang.h"
#include "image/clv_img_check.h"
#include "imgmng/img_names.h"
#include "imgmng/img_page.h"
#include "imgmng/img_position.h"
#include "imgmng/img_zones.h"
#include "view/tool.h"

#include <algorithm>
#include <thread>

namespace
{

// The zones of a mask, as they lie on this page.
tool_parlist zones_on(const std::string &mask, const std::string &image)
{
    // The header is enough here, as only the size is needed to place the zones.
    const clv_img_header header = clv_img_check_get_wh(image.c_str());
    const view_size size = {header.width, header.height};
    tool_root tools;
    tool_root_set_space(tools, {.full = size, .shown = size}, true);
    tools.has_picture = size.width > 0;
    tool_set_save_str(tools, mask.c_str(), true);
    return tool_gen_parlist(tools, {.flags = TOOL_PARLIST_FLAG_AFTER_SCAN});
}

page_zones read_one(const img_store &job, int slot, const std::stop_token &stop)
{
    // A page that is not waiting has since 0 and skips the loop. Where the scanned picture is
    // looked up depends on the version, so a page that goes from version 0 to 1 during the reading
    // is read once more. After a stop the zones may be incomplete, and the caller has to check for
    // that.
    page_zones page = {slot, img_zones_unread(job, slot).since, {}};
    for (int version = -1; page.since && version != job.entry(slot).version && !stop.stop_requested();) {
        const img_list_entry entry = job.entry(slot);
        version = entry.version;
        const std::string mask = entry.flags & PLACEHOLDER_PRESENT
                                     ? ""
                                     : img_page_get_mask(job, slot, 0).value_or(""),
                          image = job.paths.file(IMAGE_FILE, img_page_id(slot, entry), version ? 0 : -1);
        const tool_parlist zones = mask.empty() ? tool_parlist() : zones_on(mask, image);
        page.zones = zones.empty() ? std::vector<after_scan_zone>() : after_scan_read(image, zones, stop);
    }
    return page;
}

} // namespace

std::vector<page_zones> page_zones_read(const img_store &job, const std::vector<int> &slots,
                                        const std::stop_token &stop)
{
    // The vector has its full size before the first thread starts, and each thread writes only its
    // own element, so no lock is needed.
    std::vector<page_zones> pages(slots.size());
    std::vector<std::jthread> threads; // their end is waited for
    for (size_t i = 0; i < slots.size(); ++i)
        threads.emplace_back([&, i] { pages[i] = read_one(job, slots[i], stop); });
    // Joins the threads, which still write into `pages` until then. They listen to the caller's
    // `stop`, not to the one that jthread has.
    threads.clear();
    return pages;
}

std::string page_zones_finish(const std::string &capture, const std::stop_token &stop,
                              const std::function<void(int percent)> &progress)
{
    const img_store_result opened = img_store_open(capture);
    if (!opened.store)
        return opened.error;
    const img_store &job = *opened.store;
    img_names names;
    if (const std::string error = names.load(opened.store, job.job_name); !error.empty())
        return error;
    file_list_nth(*job.list, file_list_used(*job.list)); // each page goes on from the values before it

    const std::vector<int> waiting = img_zones_pages(job);
    // Ten waiting pages make groups of 4, 4 and 2, with progress at 0, 40 and 80.
    for (size_t done = 0; done < waiting.size(); done += PAGE_ZONES_AT_ONCE) {
        progress(static_cast<int>(done * 100 / waiting.size()));
        const auto first = waiting.begin() + static_cast<ptrdiff_t>(done);
        const auto read = page_zones_read(
            job, {first, first + static_cast<ptrdiff_t>(std::min(PAGE_ZONES_AT_ONCE, waiting.size() - done))},
            stop);
        // Checked before anything of the group is stored, since a stop may have cut its reading
        // short. Earlier groups stay stored.
        if (stop.stop_requested())
            return lang_get_string("img_mng", "Not all pages have been read.");
        for (const page_zones &page : read) {
            const int position = file_list_position(*job.list, page.slot);
            if (position && page.since &&
                img_zones_take(job, names, position, page.slot, page.since, after_scan_results(page.zones),
                               after_scan_failed(page.zones)))
                return lang_get_string("img_mng", "What was read from the page cannot be stored.");
            // The results were handed over first. A failed zone ends the run only if the page is
            // still waiting after that.
            const auto failed = std::ranges::find(page.zones, true, &after_scan_zone::failed);
            if (failed != page.zones.end() && img_zones_unread(job, page.slot).since)
                return finalize_at_page(position, failed->text);
        }
    }
    file_list_nth(*job.list, file_list_used(*job.list)); // what goes on from the values that were read
    img_zones_clear(opened.store, waiting);
    return {};
}
