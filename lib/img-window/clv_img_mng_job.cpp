#include "img-window/clv_img_mng_members.h"

#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/icon.h"
#include "dialog/wait_for.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "img-window/clv_img_view.h"
#include "imgmng/img_check.h"
#include "masks/mask_file.h"
#include "pages/clv_img_cmd.h"
#include "parameters/drx_par_update.h"
#include "platform/gui_call.h"
#include "scanner/drx_encode.h"
#include "script/signal_call.h"
#include "view/clv_view.h"
#include "windows/clv_list_path.h"

#include <chrono>

using namespace std::chrono_literals;

namespace
{

std::vector<dir_check_entry> find_missing(const img_store &job, const std::stop_token &stop)
{
    return file_list_check_files_presence(job, IMAGE_PRESENT | PREVIEW_PRESENT | SPECIAL_PRESENT, stop);
}

// None: the job has one that cannot be loaded.
std::optional<std::string> mask_for_new_pages(const img_store &job)
{
    const std::string name = img_job_get_after_scan_mask(job);
    return name.empty() ? "" : tool_misc_load_mask(job.paths.capture.c_str(), name.c_str(), MASK_MAIN);
}

} // namespace

// ---- a job is opened, and closed ----

bool clv_img_mng::open_job(const std::string &capture)
{
    if (!leave_job())
        return false;
    close_job();
    if (capture.empty())
        return true;
    const img_store_result opened = img_store_open(capture);
    store = opened.store;
    if (store) {
        names = std::make_shared<img_names>();
        names->shows_extensions = kvn_env_cfg_get_int("KvnProperties.DisplayImageExtensions", 1) != 0;
        const int set_before = where->mode(); // by a layout
        where = std::make_shared<img_current>(store->list);
        where->restore_mode(set_before);
        const auto hear = unless_gone(self, [this, job = std::weak_ptr(store)](int slot) {
            if (store && job.lock() == store)
                heard(slot);
        });
        store->changed = [hear, its_where = where, job = std::weak_ptr(store)](int slot, int mode,
                                                                               int pages) {
            its_where->changed(slot, mode, pages);
            const auto its = job.lock();
            // Who leaves the job waits for what is to be read, also while the news are on their way.
            const bool is_unread = its && slot > 0 && its->entry(slot).flags & ZONES_UNREAD;
            const auto at_work = std::make_shared<running>(
                is_unread ? running(ACTIVE_FINISHING, its->paths.capture) : running());
            gui_post([hear, slot, at_work] { hear(slot); });
        };
        store->new_page_mask = [job = std::weak_ptr(store)] {
            const auto its = job.lock();
            return its ? mask_for_new_pages(*its).value_or("") : "";
        };
        if (!mask_for_new_pages(*store))
            tell_soon(lang_get_string("img_mng", "The mask that this job puts on each new page cannot be "
                                                 "loaded. New pages come without it, and what it covers can "
                                                 "be read:") +
                      ('\n' + img_job_get_after_scan_mask(*store)));
        if (const std::string error = names->load(store, store->job_name); !error.empty())
            tell_error(error.c_str());
        for (const view_place &view : views)
            clv_view_set_logo(clv_img_view_get_view(view.page), nullptr);
        set_index_forms();
        load_list();
    }
    if (!opened.error.empty())
        clv_status_msg(self, icon_get("dlg_error"), opened.error.c_str());
    return store != nullptr && !is_gone(self);
}

// All that was typed is in the job. False: it cannot be stored, and the user stays.
bool clv_img_mng::leave_job()
{
    if (is_refreshing || is_gone(self))
        return false;
    is_refreshing = true;
    const bool left = leave_pages({});
    is_refreshing = false;
    if (!left && !is_gone(self))
        refresh();
    return left && !is_gone(self);
}

void clv_img_mng::close_job()
{
    if (!store)
        return;
    work_stop.request_stop(); // what they bring belongs to this job
    loader.stop();
    show_checking(false);
    tasks.stop();
    zones.close();
    for (guint *const timer : {&store_timer, &follow_timer, &list_idle})
        if (*timer)
            g_source_remove(std::exchange(*timer, 0));
    end(false);
    is_loading = false;
    mode_stack.clear();
    found = 0;
    missing = 0;
    told_missing.clear();
    told_fields.clear();
    told_given_up = false;
    index_changed = 0;
    where = std::make_shared<img_current>(nullptr);
    names = nullptr;
    store = nullptr;
    if (is_gone(self))
        return;
    set_index_forms();
    position = 1;
    refresh();
    show_modes();
}

void clv_img_mng::set_index_forms()
{
    const std::string script = store ? gen_path({store->job_files, "page-index-script"}) : "";
    has_index = store && names->has_page_index() && clv_exists(script.c_str());
    const std::string group = store ? clv_split_path_file(store->job_files).file : "";
    for (const view_place &view : views)
        clv_img_view_cmd_set_script(view.page, has_index ? script.c_str() : nullptr, group.c_str());
    const bool is_whole =
        clv_img_cmd_set_script(index_form, has_index ? script.c_str() : nullptr, group.c_str());
    show_index_box();
    // Told once for all pages, and when none of them is being made: a command may change them meanwhile.
    const std::string error = is_whole ? "" : clv_img_cmd_get_error(index_form);
    if (std::exchange(told_form, error) != error && !error.empty())
        tell_soon(error);
}

// The order in which a job numbers its pages may ask for settings that nobody changes then.
void clv_img_mng::take_settings(std::shared_ptr<drx_par> next)
{
    if (settings_of_scanner)
        drx_par_entry_clr_fixed_all(*settings_of_scanner, DRX_PAR_FIX_1); // by the job before
    settings_of_scanner = std::move(next);
    for (const view_place &place : views)
        clv_view_set_drx_par(clv_img_view_get_view(place.page), settings_of_scanner);
    const std::string fixed = settings_of_scanner && names ? names->fixed_settings() : "";
    if (!fixed.empty())
        drx_par_change(*settings_of_scanner, fixed, "the order of the pages", DRX_PAR_FIX_1);
}

// ---- what takes its time ----

// Finding the last page passes all others, whose index values are made on the way.
void clv_img_mng::load_list()
{
    is_loading = true;
    if (store->head().flags & PAGES_UNREAD)
        zones.expect();
    const auto at_work = std::make_shared<running>(ACTIVE_LOADING, store->paths.capture);
    const auto has_told = std::make_shared<bool>(false);
    loader.run(
        [this, job = store, at_work, has_told,
         has_values = names->has_page_index()](const std::stop_token &stop) {
            const int pages = file_list_used(*job->list), together = has_values ? 64 : pages;
            auto next = std::chrono::steady_clock::now() + 500ms;
            for (int page = together; page < pages && !stop.stop_requested(); page += together) {
                file_list_nth(*job->list, page);
                if (std::chrono::steady_clock::now() < next)
                    continue;
                next += 500ms;
                worker_show(stop, [this, has_told, page, pages] {
                    *has_told = true;
                    tell_working(clv_strdup_printf(
                        lang_get_string_fmt("img_mng", "Index values: page %d of %d"), page, pages));
                });
            }
            return stop.stop_requested() ? 0 : file_list_nth(*job->list, pages);
        },
        [this, at_work, has_told](int) {
            *at_work = {};
            if (*has_told)
                tell_ready();
            is_loading = false;
            go_to(count());
            tell_list();
            zones.find();
            if (KVN_ENV.check_file_list)
                check_files();
        });
}

// Nobody has to wait for it, so what others have to say stays in the status line, or takes its place there.
void clv_img_mng::show_checking(bool on)
{
    if (std::exchange(is_checking, on) == on || is_gone(self) || (!on && activity() & ACTIVE_WORK))
        return;
    if (on)
        tell(lang_get_string("img-mng", "Check job files (Abort ESC)"),
             CLV_STATUS_WORKING | CLV_STATUS_BESIDE);
    else
        tell(lang_get_string("scan_status", "Ready"), CLV_STATUS_READY | CLV_STATUS_BESIDE);
}

void clv_img_mng::check_files()
{
    struct found_files {
        std::vector<img_check_entry> problems;
        size_t missing;
    };
    loader.run(
        [job = store](const std::stop_token &stop) -> found_files {
            return {img_list_check(job, stop), find_missing(*job, stop).size()};
        },
        [this](const found_files &all) {
            show_checking(false);
            if (!all.problems.empty())
                LogPrint(LOG_TIME, "img_mng: %s", img_check_list_print(all.problems).c_str());
            missing = all.missing; // the pages that are on show have told it themselves
            remind();
        });
    show_checking(true);
}

// Opening a job goes on beside the search for its files, and ends with "Ready".
void clv_img_mng::remind() const
{
    std::string text =
        missing ? clv_strdup_printf("%s: %zu", lang_get_string("img_mng", "Missing files"), missing) : "";
    if (const std::string pages = zones.empty_pages(); !pages.empty())
        text +=
            (text.empty() ? "" : "  ·  ") +
            (lang_get_string("img_mng", "A bar code or text was not found on these pages:") + (' ' + pages));
    if (!text.empty())
        tell(text.c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_WARNING);
}

// As they are now: some may have been scanned again, and other pages have come or gone.
void clv_img_mng::list_missing()
{
    std::vector<dir_check_entry> files;
    const auto find = [&files, job = store](const std::stop_token &stop) {
        if (job)
            files = find_missing(*job, stop);
    };
    if (!wait_for(find) || is_gone(self))
        return;
    if (files.empty())
        return clv_status_msg(self, icon_get("dlg_info"), lang_get_string("img-mng", "No files are missing"));
    GtkWidget *const dialog = clv_list_perm_new();
    clv_list_perm_set_list(dialog, files, false);
    clv_dialog_run_with_toplevel(dialog, self, true);
}

// A signal for each page. Naming them takes a while in a large job: it is done while nothing else is to do.
// Not on a thread: naming brings old info files up to date, into which the user's names go, too.
void clv_img_mng::tell_list()
{
    listed = 0;
    if (!store || is_loading || list_idle)
        return;
    list_idle = g_idle_add_full(
        G_PRIORITY_LOW,
        [](gpointer data) -> gboolean {
            auto &manager = *static_cast<clv_img_mng *>(data);
            const std::shared_ptr<img_store> job = manager.store;
            const int at = ++manager.listed, slot = at <= manager.count() ? file_list_nth(*job->list, at) : 0;
            if (slot < 1) {
                manager.list_idle = 0;
                return G_SOURCE_REMOVE;
            }
            const std::string name = manager.names->name(at, job->entry(slot), nullptr).name,
                              message = drx_encode_querry_fmt_strdup('&', {{"cmd", "3"},
                                                                           {"pos_image", std::to_string(at)},
                                                                           {"pos_list", std::to_string(slot)},
                                                                           {"image_name", name}});
            kvn_script_signal_send("signal-intern-img-mng-changed", message.c_str());
            return manager.store == job ? G_SOURCE_CONTINUE : G_SOURCE_REMOVE;
        },
        this, nullptr);
}

// ---- the job grows ----

// A page has taken the place of another picture, for which the tools on the screen were.
void clv_img_mng::take_mask(int slot)
{
    for (view_place &place : views)
        if (clv_img_view_get_shown(place.page).slot == slot) {
            GtkWidget *const view = clv_img_view_get_view(place.page);
            place.in_job = img_page_get_mask(*store, slot, store->entry(slot)).value_or("");
            clv_view_set_save_str(view, place.in_job.c_str(), true);
            place.mask = tool_gen_page_str(clv_view_get_tool_root(view));
            place.is_drawn = false;
        }
}

// While a scanner delivers, or many pages change, some news are looked at together.
void clv_img_mng::heard(int slot)
{
    for (int page = slot; page > 0 && zones.await(page);) // others may have come along with it
        page = file_list_prev(*store->list, page);
    zones.read();
    follow_soon();
}

void clv_img_mng::follow_soon()
{
    constexpr guint TOGETHER = 20; // ms
    if (!follow_timer && !is_loading)
        follow_timer = g_timeout_add(
            TOGETHER,
            [](gpointer data) -> gboolean {
                auto &manager = *static_cast<clv_img_mng *>(data);
                manager.follow_timer = 0;
                manager.follow_job();
                return G_SOURCE_REMOVE;
            },
            this);
}

void clv_img_mng::follow_job()
{
    if (is_refreshing) // the user is being asked about a page
        return follow_soon();
    where->has_changed();
    names->set_counters(store->head());
    refresh();
    zones.read();
}

// Before each command: whatever has come is on show, and what comes now was asked for. `program`: whose
// command it is.
void clv_img_mng::catch_up(unsigned program)
{
    if (store)
        store->head(); // reads the list anew: another program may have brought pages
    where->follow(program);
    const bool is_behind = where->has_changed() || where->page() != current().slot;
    if (is_behind && store && !is_loading && !is_refreshing)
        follow_job();
    if (!(activity() & ACTIVE_WORK))
        where->expect(program);
}
