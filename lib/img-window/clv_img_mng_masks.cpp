/*
 * Builds the list of mask commands for the pages of the window. page_mask_commands() takes the
 * general ones from mask_commands(), giving it callbacks that look up the open job and the current
 * view when called, and adds two of its own. Masks for the page on show pass through set_mask(),
 * while the one for later pages is stored in the job and leaves the view alone.
 */
#include "img-window/clv_img_mng_members.h"

#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "masks/clv_mask_browser.h"
#include "masks/mask_commands.h"
#include "script/signal_command.h"
#include "view/clv_view.h"

// The tools of a page under a name, for later pages.

namespace
{

using call = const script_signal_call &;

// On the page that was the current one when the user was asked.
void set_mask(clv_img_mng &self, const std::string &mask, const img_seen &page, bool replace)
{
    // The window may have closed or moved to another page since `page` was noted; the mask is then
    // dropped without a message.
    if (!is_gone(self.self) && self.current_view() && self.current().seen() == page)
        clv_view_choose_mask(self.current_view(), mask.c_str(), replace);
}

int set_after_scan_mask(clv_img_mng &self, call now)
{
    // Holds the job while the browser is open, even if close_job() resets `store` meanwhile.
    const std::shared_ptr<img_store> job = self.store;
    if (!job)
        return 1;
    std::string command, name;
    now.read({msg_request::str("cmd", command), msg_request::str("name", name, "default")});
    // An empty name skips both the browser and the load check below, and is stored as "no mask".
    if (clv_str_same(command, "__CLEAR__"))
        name.clear();
    if (clv_str_same(command, "__BROWSER__") || clv_str_same(name, "__ASK__")) {
        name = tool_misc_mask_browse_name(self.self, job->paths.capture.c_str(), MASK_MAIN);
        if (name.empty()) // he has changed his mind, and the job keeps its mask
            return SIGNAL_GIVEN_UP;
    }
    if (!name.empty() && !tool_misc_load_mask(job->paths.capture.c_str(), name.c_str(), MASK_MAIN))
        return signal_fails("there is no mask of that name"); // each new page would come without it
    if (img_job_set_after_scan_mask(*job, name) == 0)
        return 0;
    self.tell_error(lang_get_string("mask-browser", "The mask cannot be saved"));
    return 1;
}

} // namespace

std::vector<signal_command> clv_img_mng::page_mask_commands()
{
    const auto page = [this] {
        // `seen` is taken when the page is asked for, not when the mask arrives, so set_mask() can
        // notice a change between.
        const auto set = [this, seen = current().seen()](const std::string &mask, bool replace) {
            set_mask(*this, mask, seen, replace);
        };
        return mask_page{current_view() ? clv_view_get_save_str(current_view()) : "", set};
    };
    std::vector<signal_command> all =
        mask_commands("signal-img-mng", {.widget = self,
                                         .typ = MASK_MAIN,
                                         .job = [this] { return store ? store->paths.capture : ""; },
                                         .page = page,
                                         .tell_error = [this](const char *text) { tell_error(text); }});
    all.push_back({"signal-img-mng-clear-mask", [this] { set_mask(*this, "", current().seen(), true); }});
    all.push_back(
        {"signal-img-mng-set-after-scan-mask", [this](call now) { return set_after_scan_mask(*this, now); }});
    return all;
}
