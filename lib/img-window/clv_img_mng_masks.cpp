#include "img-window/clv_img_mng_members.h"

#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "image/clv_img_check.h"
#include "img-window/clv_img_view.h"
#include "imgmng/after_scan.h"
#include "masks/clv_mask_browser.h"
#include "masks/mask_commands.h"
#include "pages/clv_img_cmd.h"
#include "view/clv_view.h"

// The tools of a page under a name, for later pages; and what tools read from a page: bar codes and texts.

namespace
{

using call = const script_signal_call &;

// On the page that was the current one when the user was asked.
void set_mask(clv_img_mng &self, const std::string &mask, int slot, bool replace)
{
    if (!self.is_gone && self.current_view() && self.current().slot == slot)
        clv_view_set_save_str(self.current_view(), mask.c_str(), replace);
}

int set_after_scan_mask(clv_img_mng &self, call now)
{
    const widget_hold held = hold_widget(self.self);
    const std::shared_ptr<img_store> job = self.store;
    if (!job)
        return 1;
    std::string command, name;
    now.read({msg_request::str("cmd", command), msg_request::str("name", name, "default")});
    if (clv_str_same(command, "__CLEAR__"))
        name.clear();
    if (clv_str_same(command, "__BROWSER__") || clv_str_same(name, "__ASK__"))
        name = tool_misc_mask_browse_name(self.self, job->paths.capture.c_str(), MASK_MAIN);
    if (img_job_set_after_scan_mask(*job, name) == 0)
        return 0;
    self.tell_error(lang_get_string("mask-browser", "The mask cannot be saved"));
    return 1;
}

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

} // namespace

std::vector<signal_command> clv_img_mng::page_mask_commands()
{
    const auto page = [this] {
        const auto set = [this, slot = current().slot](const std::string &mask, bool replace) {
            set_mask(*this, mask, slot, replace);
        };
        return mask_page{current_view() ? clv_view_get_save_str(current_view()) : "", set};
    };
    std::vector<signal_command> all =
        mask_commands("signal-img-mng", {.widget = self,
                                         .typ = MASK_MAIN,
                                         .job = [this] { return store ? store->paths.capture : ""; },
                                         .page = page,
                                         .tell_error = [this](const char *text) { tell_error(text); }});
    all.push_back({"signal-img-mng-clear-mask", [this] { set_mask(*this, "", current().slot, true); }});
    all.push_back(
        {"signal-img-mng-set-after-scan-mask", [this](call now) { return set_after_scan_mask(*this, now); }});
    return all;
}

// ---- what the job asks of each new page ----

void clv_img_mng::mask_new_page(int slot)
{
    const std::string name = store ? img_job_get_after_scan_mask(*store) : "";
    const std::string id = store ? img_page_id(slot, store->entry(slot)) : "";
    const auto mask = name.empty()
                          ? std::nullopt
                          : tool_misc_load_mask(store->paths.capture.c_str(), name.c_str(), MASK_MAIN);
    if (!mask || id.empty())
        return;
    const auto at_work = std::make_shared<running>(ACTIVE_FINISHING, store->paths.capture);
    zones.run(
        [job = store, slot, id, mask = *mask, at_work](const std::stop_token &stop) {
            return clv_do_after_scan(*job, slot, zones_on(mask, job->paths.file(IMAGE_FILE, id)), stop);
        },
        [this, slot, id, mask = *mask, at_work](const std::vector<after_scan_zone> &read) {
            const img_list_entry entry = store->entry(slot);
            if (img_page_id(slot, entry) != id) // deleted meanwhile
                return;
            for (view_place &place : views)
                if (clv_img_view_get_shown(place.page).slot == slot)
                    clv_view_set_save_str(clv_img_view_get_view(place.page), mask.c_str(), true);
            img_page_set_mask(*store, slot, entry.version, mask);
            store_zones(slot, read, true);
        });
}

// What a zone said becomes an index value of the page. Errors are only shown.
void clv_img_mng::store_zones(int slot, const std::vector<after_scan_zone> &read, bool is_new)
{
    for (const after_scan_zone &zone : read)
        if (zone.failed)
            tell(zone.text.c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_ERROR);
    const auto values = after_scan_results(read);
    if (values.empty() || !store)
        return;
    if (!names->has_page_index()) { // no pop-up, which each page of a batch would bring
        const std::string text =
            lang_get_string("img_mng", "This job has no index values for what was read:") +
            (' ' + clv_str_one_line(values.back().second));
        return (void)tell(text.c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_WARNING);
    }
    file_list_nth(*store->list, count()); // from now on the page has a file for them
    std::vector<int> pages = is_new ? img_page_followers(*store, slot, values) : std::vector<int>();
    pages.insert(pages.begin(), slot);
    for (const int page : pages) {
        const std::vector<GtkWidget *> forms = index_forms_of(page);
        for (GtkWidget *const form : forms)
            clv_img_cmd_write(form);
        if (img_page_set_results(*store, page, values) != 0)
            tell_error(lang_get_string("img_mng", "What was read from the page cannot be stored."));
        for (GtkWidget *const form : forms)
            clv_img_cmd_read(form);
    }
    file_list_set_nth_by_pos(*store->list, slot); // later pages may go on from these values
    refresh();
}
