/*
 * Runs the quick scan window beside the open job and moves its pages into that job. While it is
 * open the main window does not listen to the scanner's own button; that returns when the user
 * closes it, together with an offer to take over changed settings. Its save signal leads to
 * take_quick_scan, which finds a place in the image manager, copies what fits and reports in the
 * quick scan's own status window. Questions to the user can outlive the window or the job, so both
 * are checked again after them.
 */
#include "mainwin/clv_kvn_members.h"

#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "parameters/drx_par_update.h"
#include "platform/gui_call.h"
#include "quickscan/clv_quick_scan.h"
#include "quickscan/pad_record.h"
#include "script/script_module.h"
#include "script/signal_command.h"
#include "settings/clv_settings.h"

// Quick scan beside the open job, which takes the pages that the user wants to have there.

namespace
{

// One page becomes up to four entries that share format, side and split numbers. An empty path
// adds none: a page with just a preview and an image gives two.
scanned_page files_of(const pad_list_entry &page)
{
    scanned_page files;
    for (const auto &[typ, file] : {std::pair{PUT_PREVIEW, &page.preview},
                                    {PUT_IMAGE, &page.image},
                                    {PUT_SPECIAL, &page.special},
                                    {PUT_INFO, &page.info}})
        if (!file->empty())
            files.push_back({.typ = typ,
                             .file = *file,
                             .action = ACTION_COPY,
                             .format = page.format,
                             .side = page.side,
                             .split_page = page.split_page,
                             .split_count = page.split_count,
                             .scan_time = static_cast<uint32_t>(page.scan_time)});
    return files;
}

} // namespace

int clv_kvn::open_quick_scan()
{
    if (const char *const why = why_no_scan())
        return tell_info(why), 1;
    if (quick_scan.top())
        return quick_scan.present(), 0;
    // A close that is not the user's just refreshes the activity: no button is given back and no
    // question about settings is asked.
    GtkWidget *const its_top = quick_scan.open([this](bool by_user) {
        show_activity();
        if (by_user)
            quick_scan_closed();
    });
    clv_quick_scan_set_scanner(
        quick_scan.window(), kvn_scanner_cfg_read_file(KVN_ENV.path_cfg_scanner.c_str(), scanner_id.c_str()));
    clv_quick_scan_set_hotkey_file(quick_scan.window(), gen_path({job->files, "pad-hotkeys"}));
    kvn_script_signal_listen(its_top,
                             {{"signal-pad-save-images-to-kvn", [this] { return take_quick_scan(); }}});
    hear_scanner(false); // it serves one at a time
    show_activity();
    gtk_widget_show(its_top);
    clv_quick_scan_setup(quick_scan.window());
    // The window may have gone during the set-up, so top() is asked once more before its settings
    // are changed.
    if (const auto par = script_module_get_drx_par(SLOT_QUICK_SCAN); par && quick_scan.top())
        drx_par_change(*par, clv_settings_get_par_str_ext(settings, ~0u), "the main window");
    return 0;
}

void clv_kvn::quick_scan_closed()
{
    hear_scanner(true);
    const auto par = script_module_get_drx_par(SLOT_QUICK_SCAN);
    const std::string now = par ? drx_par_gen_str_ext(*par, DRX_PAR_FLAG_STANDARD) : "";
    // Empty means that there are no settings to offer, and equal ones would make the question
    // pointless.
    if (now.empty() || now == clv_settings_get_par_str_ext(settings, DRX_PAR_FLAG_STANDARD))
        return;
    gui_post(unless_gone(self, [this, now] { // when that window has gone
        // The job is tested on both sides of the question, as it may be closed while the question
        // is open.
        if (job && clv_yes_no(self, lang_get_string("kvn", "Copy quickscan settings to KVN? Y/N")) && job)
            clv_settings_merge_par_str(settings, now.c_str(), "quick scan");
    }));
}

// What the job does not take stays in the quick scan.
int clv_kvn::take_quick_scan()
{
    GtkWidget *const window = quick_scan.window(), *const its_status = clv_quick_scan_get_status_win(window);
    const auto refuse = [its_status](const char *text) {
        clv_status_put(its_status, text, CLV_STATUS_TELL_INFO);
        return 1;
    };
    if (clv_quick_scan_get_img_list(window).empty())
        return refuse(lang_get_string("scan_status", "No images available"));
    const auto store = clv_img_mng_get_store(img_mng);
    if (!store)
        return refuse(lang_get_string("img_mng", "Image manager busy"));

    const auto names = clv_img_mng_get_names(img_mng);
    const int most = names ? names->max_images() : 0;
    clv_img_mng_expect_page(img_mng);
    if (is_gone(self) || clv_img_mng_get_store(img_mng) != store)
        return 1;
    img_place where = clv_img_mng_get_place(img_mng);
    if (!clv_img_mng_ask_place(img_mng, where) || !quick_scan.top() ||
        clv_img_mng_get_store(img_mng) != store)
        return 1;
    scan_to_job_end end = SCAN_TO_JOB_DONE;
    size_t taken = 0;
    running active(ACTIVE_PAGES, job->capture);
    const size_t left = clv_quick_scan_give_images(window, [&](const pad_list &all) {
        std::vector<scanned_page> pages;
        for (const pad_list_entry &page : all)
            pages.push_back(files_of(page));
        // With 100 pages allowed, 97 used and 5 offered, room is 3 and the last 2 stay behind. A
        // job already over its limit gives 0, as a negative number would turn into a huge size_t.
        // A limit of 0 means none.
        if (const int room = std::max(most - file_list_used(*store->list), 0);
            most > 0 && static_cast<size_t>(room) < pages.size()) {
            pages.resize(static_cast<size_t>(room));
            end = SCAN_TO_JOB_FULL;
        }
        // Pages are cut at the end alone, so an index into them fits the same entry of all.
        taken =
            scan_to_job_put(store, where, pages, [&all](size_t page) { pad_record_end(all[page].record); });
        // This compares with the shortened list, so a job that is merely full keeps
        // SCAN_TO_JOB_FULL.
        if (taken < pages.size())
            end = scan_to_job_trouble(*store, SCAN_TO_JOB_NOT_STORED);
        return taken;
    });
    active = {};
    if (!quick_scan.top())
        return left > 0;
    if (end == SCAN_TO_JOB_DONE)
        clv_status_put(its_status, clv_status_ready_text(taken, file_list_used(*store->list)).c_str(),
                       CLV_STATUS_READY);
    else
        tell_end(its_status, end);
    return left > 0;
}
