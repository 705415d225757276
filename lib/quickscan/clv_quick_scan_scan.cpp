/*
 * Starts and stops scans, and turns what the engine reports into pages of the window. The engine
 * calls the steps of one arriving_page on its own thread: each page gets a view and a name, is
 * shown, recorded and then added to the list. Changes to the window's list go through gui_call,
 * which returns when they are done. At the end the pages may be saved automatically, still on the
 * engine's thread, before scan_ended brings the window up to date. A scan needs a scanner, no
 * saving in progress and a folder that can be written to.
 */
#include "commands/activity.h"
#include "commands/errand.h"
#include "config/kvn_env.h"
#include "control-bars/clv_ctrl.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "hotkeys/signal_hotkey_run.h"
#include "parameters/drx_par_entry.h"
#include "parameters/drx_par_update.h"
#include "platform/file_lock.h"
#include "platform/gui_call.h"
#include "platform/stop.h"
#include "platform/sync_files.h"
#include "quickscan/clv_quick_scan_members.h"
#include "quickscan/pad_record.h"
#include "scan/drx_scan_run.h"
#include "scan/scan_message.h"
#include "scan/scan_request.h"
#include "script/signal_command.h"
#include "script/signal_widgets.h"
#include "settings/clv_settings.h"
#include "users/modes.h"
#include "view/clv_view.h"

#include <ctime>
#include <deque>
#include <set>

using namespace std::chrono_literals;

namespace
{

// The view, the record and the special and info files are not known yet; later steps add them.
pad_list_entry entry_of(const drx_scan_engine &engine)
{
    return {.format = engine.format,
            .side = engine.side,
            .split_page = engine.split_page,
            .split_count = engine.split_count,
            .scan_time = engine.scan_time,
            .image = engine.image.path,
            .preview = engine.preview.path};
}

// Others may scan to the same place. The number is ours when no page there has it, nor one that just comes.
bool claim_number(const drx_scan_engine &engine, std::deque<file_lock> &claims)
{
    const auto path = [&engine](drx_scan_kind kind, const char *extension) {
        return drx_scan_path(engine, kind, extension);
    };
    // Lets go of the locks of the number tried before.
    claims.clear();
    // Image and preview may go to different folders, so each gets a lock. If both paths are the
    // same, the set leaves one, and the lock is not taken twice. Only a lock that another holds
    // refuses the number.
    for (const std::string &each :
         std::set{path(DRX_SCAN_KIND_IMAGE, ".lock"), path(DRX_SCAN_KIND_PREVIEW, ".lock")})
        if (claims.emplace_back().take(each) == file_lock::HELD_BY_ANOTHER)
            return false;
    // Looked at after locking: the other way round, someone could begin a page with this number
    // between the look and the lock.
    return !clv_exists(path(DRX_SCAN_KIND_IMAGE, ".image").c_str()) &&
           !clv_exists(path(DRX_SCAN_KIND_PREVIEW, ".preview").c_str());
}

// ---- what the engine brings, on its thread ----

// The page that is arriving, and the view that it goes to: each in turn.
class arriving_page
{
public:
    explicit arriving_page(clv_quick_scan &window) : window_(window) {}

    int begins(drx_scan_engine &now);
    int shows_preview(drx_scan_engine &now);
    int shows_image(drx_scan_engine &now);
    // shows_image replaces page_ as a whole, so this and has_info have to come after it.
    int has_special(drx_scan_engine &now) { return page_.special = now.special.path, 0; }
    int has_info(drx_scan_engine &now) { return page_.info = now.info.path, 0; }
    int is_there(drx_scan_engine &);
    int was_last(drx_scan_engine &now);

private:
    int show(void (*how)(GtkWidget *, view_put_struct), const drx_scan_file &file, const std::string &name,
             drx_scan_engine &now) const;
    std::string name_of(std::optional<pad_naming> &naming, const drx_scan_engine &now) const;

    clv_quick_scan &window_;
    pad_list_entry page_;
    size_t view_ = 0;
    std::optional<pad_naming> naming_; // of a batch that becomes files; else all have the view's name
    int number_ = 0;                   // of its record
    std::deque<file_lock> claims_;     // see claim_number
};

int arriving_page::begins(drx_scan_engine &now)
{
    // With 2 views the pages go to 0, 1, 0, 1 and so on. The views are not rebuilt while a scan
    // runs, so the index stays good until the page is there.
    view_ = static_cast<size_t>(now.image_count) % window_.views.size();
    if (now.image_count == 0) // from here on, files of the last scan are replaced
        gui_call([this] {
            // A naming starts anew with each scan. In the main program there is none, and name_of
            // takes the name of the view.
            naming_.reset();
            if (window_.is_standalone)
                naming_.emplace(window_.session, false);
            window_.drop_pages(window_.pages.size());
            for (size_t i = 1; i < window_.views.size(); ++i)
                window_.clear_view(i);
            window_.set_focus(0); // which has another page in a moment
        });
    if (window_.named_by_time) // no two of them in one second
        for (now.image_number = std::max(now.image_number, static_cast<int>(time(nullptr)));
             !claim_number(now, claims_);)
            ++now.image_number;
    return 0;
}

int arriving_page::shows_preview(drx_scan_engine &now)
{
    // Asking for a name moves the naming on. The preview does that on a copy, so that shows_image
    // gets the same turn again, with the final format, and each page uses up one name.
    std::optional<pad_naming> guess = naming_; // the format may still be another one
    return show(clv_view_put_preview, now.preview, name_of(guess, now), now);
}

int arriving_page::shows_image(drx_scan_engine &now)
{
    page_ = entry_of(now);
    return show(clv_view_put_image, now.image, name_of(naming_, now), now);
}

std::string arriving_page::name_of(std::optional<pad_naming> &naming, const drx_scan_engine &now) const
{
    return naming ? naming->next(view_, now.format).name : window_.session.names[view_];
}

int arriving_page::show(void (*how)(GtkWidget *, view_put_struct), const drx_scan_file &file,
                        const std::string &name, drx_scan_engine &now) const
{
    GtkWidget *const view = window_.views[view_];
    // Waits, looking each millisecond, until the view has finished with what it was given before.
    // A stop ends the waiting, so a busy view cannot hold up the end of a scan.
    while (clv_view_busy(view) && !stop_wait(drx_scan_stop_token(now), 1ms)) {
    }
    how(view, {.file = file.path,
               .name = name,
               .force = true, // scans use the same file names again
               .preview = {now.preview.width, now.preview.height},
               .image = {now.image.width, now.image.height},
               .dpi = now.image.dpi});
    return 0;
}

// With its image the page is there to be saved, whatever goes wrong afterwards.
int arriving_page::is_there(drx_scan_engine &)
{
    // Leaves page_ empty, so a second call for the same page finds no image and does nothing.
    // was_last relies on this.
    pad_list_entry page = std::exchange(page_, {});
    claims_.clear(); // its files are there
    if (page.image.empty())
        return 0;
    page.view = view_;
    // Recorded before it enters the list, because give_to_disk also needs the path of the record.
    pad_record_add(page, window_.folder->path(), number_++);
    gui_call([this, &page] {
        // Added even if the window has gone, so that the page can still be saved or left for the
        // next window.
        window_.pages.push_back(page);
        if (is_gone(window_.self))
            return;
        window_.give_to_disk(page);
        if (window_.is_standalone) // else "Save" begins with the front
            window_.set_focus(static_cast<int>(page.view));
        window_.show_numbers();
    });
    return 0;
}

int arriving_page::was_last(drx_scan_engine &now)
{
    // Catches a page that has its image but whose own end was never reported.
    is_there(now);
    if (now.image_count == 0 || now.has_sheet)
        activity_scan_failed();
    std::optional<pad_list> all;
    pad_session session;
    // Takes copies of pages and session on the window's thread, so that planning and saving can
    // run here without holding up the window. Without automatic saving `all` stays empty, and so
    // does the list that scan_ended gets.
    gui_call([this, &all, &session] {
        if (!is_gone(window_.self) && window_.is_standalone && window_.session.auto_save)
            all = window_.pages, session = window_.session;
    });
    std::vector<pad_save_file> files;
    if (all) {
        files = pad_save_plan(*all, session, false);
        pad_save(files, session.captures_there);
    }
    gui_call([this, &files, &now] { window_.scan_ended(files, now.has_sheet); });
    return 0;
}

} // namespace

void clv_quick_scan::follow_engine()
{
    scan_message_follow(*engine, [this](const scan_message &message) {
        if (message.scan == scan_message::ENDS)
            signal_hotkey_set_stop();
        clv_status_put(status, message.text.c_str(), message.flags, message.stop);
    });
    constexpr std::pair<int, int (arriving_page::*)(drx_scan_engine &)> STEPS[] = {
        {DRX_SEQ_START_FUNC, &arriving_page::begins},
        {DRX_AFTER_PREVIEW_FUNC, &arriving_page::shows_preview},
        {DRX_AFTER_IMAGE_FUNC, &arriving_page::shows_image},
        {DRX_AFTER_SPECIAL_FUNC, &arriving_page::has_special},
        {DRX_INFO_FUNC, &arriving_page::has_info},
        {DRX_SEQ_END_FUNC, &arriving_page::is_there},
        {DRX_STOP_FUNC, &arriving_page::was_last},
    };
    // All steps share this one object, and the callbacks keep it alive.
    const auto page = std::make_shared<arriving_page>(*this);
    for (const auto &[type, step] : STEPS)
        drx_scan_set_callback(*engine, type,
                              [page, step = step](drx_scan_engine &now) { return (*page.*step)(now); });
}

// The system may keep them to itself for half a minute, and a power failure takes what it has. One page after
// the other would cost a batch its speed.
void clv_quick_scan::give_to_disk(const pad_list_entry &page)
{
    constexpr unsigned PAUSE = 5000; // milliseconds
    for (const std::string &file : {page.image, page.preview, page.special, page.info, page.record})
        if (!file.empty())
            fresh.push_back(file);
    // Runs once, after the pause. Setting the timer to 0 lets the next page start a new one, and
    // the files are written out by the worker `disk`, so the window does not wait for them.
    const auto sync = [](gpointer data) -> gboolean {
        clv_quick_scan &its = *static_cast<clv_quick_scan *>(data);
        its.disk_timer = 0;
        its.disk.run([files = std::exchange(its.fresh, {})](const std::stop_token &) { sync_files(files); },
                     [] {});
        return FALSE;
    };
    // A running timer is not started again: pages at 0, 2 and 4 seconds are written out together
    // at 5, and one at 6 seconds begins the next round.
    if (!disk_timer)
        disk_timer = g_timeout_add(PAUSE, sync, this);
}

// ---- a scan ----

int clv_quick_scan::scan(bool is_batch)
{
    constexpr int ENDLESS = 100000;
    constexpr unsigned BESIDE_THE_IMAGE =
        DRX_SCAN_KIND_PREVIEW | DRX_SCAN_KIND_THUMBNAIL | DRX_SCAN_KIND_INFO;
    if (!par())
        return tell_info(lang_get_string("quick_scan", "There is no scanner to scan with.")), 1;
    if (is_saving)
        return tell(lang_get_string("quick_scan", "First save the images."), CLV_STATUS_INFO), 1;
    if (pad_list_unsaved(pages) > 0) {
        // Set while the question is open, so that another scan command cannot come in behind it.
        is_saving = true;
        const bool goes_on = may_lose_pages();
        is_saving = false;
        if (!goes_on)
            return 1;
    }

    // Made at the first scan and used for the later ones too.
    if (!folder)
        folder.emplace(working_folder::keep("quick-scan"));
    if (folder->path().empty()) {
        // Given up again, so that the next scan tries to make a folder anew.
        folder.reset();
        return tell_error(clv_strdup_printf(
                   lang_get_string_fmt("quick_scan", "The folder %s takes no images. Is the disk full?"),
                   KVN_ENV.path_drx_tmp.c_str())),
               1;
    }
    // Images can go elsewhere than the rest: with captures_there and no capture path they go to
    // the session's image folder, while previews and info files stay in our own.
    const std::string place = capture_path.empty() ? folder->path() : capture_path,
                      image_place = session.captures_there ? session.image_path : place;
    // The image of a PDF is for the view only.
    const bool is_pdf = drx_par_is_set(*par(), "fileformat", "pdf");
    drx_scan_set_capture_dir(*engine, place.c_str(),
                             BESIDE_THE_IMAGE | (is_pdf ? unsigned{DRX_SCAN_KIND_IMAGE} : 0));
    // A rescan leaves out DRX_SCAN and asks for no further pages, even when started as a batch.
    // Named by time, files have no prefix and the number begins at -1, which arriving_page::begins
    // raises to the clock; otherwise pad_record_begin gives a prefix and numbers start at 0.
    const int result = scan_start(
        *engine, {.settings = clv_settings_get_par_str(settings),
                  .mode = (is_rescan ? 0u : unsigned{DRX_SCAN}) | DRX_SCAN_IMAGE | DRX_SCAN_PREVIEW |
                          DRX_SCAN_INFO | DRX_SCAN_KVN | DRX_SCAN_CHECK_PREVIEW | DRX_SCAN_CHECK_IMAGE,
                  .count = is_batch && !is_rescan ? ENDLESS : 0, // the last page comes again, once
                  .directory = image_place,
                  .prefix = named_by_time ? "" : pad_record_begin(folder->path(), {place, image_place}),
                  .first_number = named_by_time ? -1 : 0,
                  .application = "Quickscan",
                  .user = modes_get_user(),
                  .is_unattended = is_unattended(),
                  .activity = ACTIVE_QUICK_SCAN});
    if (result != DRX_SCAN_OK) {
        const scan_message message = scan_message_refused(result);
        clv_status_put(status, message.text.c_str(), message.flags);
        return 1;
    }
    return 0;
}

// The settings of the scan that runs stay as they are.
void clv_quick_scan::show_activity()
{
    const bool scans = activities() & ACTIVE_QUICK_SCAN;
    // The signal for a changed state may come for other reasons, so the widgets are touched only
    // when scanning has begun or ended since the last call.
    if (is_gone(self) || std::exchange(shows_scan, scans) == scans)
        return;
    gtk_widget_set_sensitive(settings, !scans);
    clv_scan_ctrl_set_scan_active(scan_ctrl, scans);
    clv_status_put(status, nullptr, scans ? CLV_STATUS_ANIMATE_ON : CLV_STATUS_ANIMATE_OFF);
}

// `saved`: what became of the pages by itself.
void clv_quick_scan::scan_ended(const std::vector<pad_save_file> &saved, bool is_broken_off)
{
    // Comes before the check of the window: names and marks must agree with the files even if
    // nobody sees them.
    if (!saved.empty())
        have_saved(saved);
    if (is_gone(self))
        return;
    drx_scan_over(*engine);
    follow_settings(); // which may have changed meanwhile
    if (session.captures_there && !saved.empty())
        show_pages(); // their files have other names now
    tell_ready();
    if (is_broken_off) {
        const scan_message message = scan_message_broken_off();
        tell(message.text.c_str(), message.flags);
    }
    // Told later, because the engine's thread is still waiting in gui_call for this function to
    // return. `saved` is copied, as the original goes away with was_last.
    gui_post(unless_gone(self, [this, saved] { tell_failures(saved); }));
}

void clv_quick_scan::stop()
{
    signal_hotkey_set_stop();
    drx_scan_stop(*engine);
}

// A rescan takes the last page from the scanner once more, as the settings now ask.
void clv_quick_scan::set_rescan(bool on)
{
    is_rescan = on;
    kvn_script_signal_update(nullptr, "signal-pad-toggle-rescan", UPDATE_OFF, on ? "1" : "0");
    // Without a scanner only the flag changes, and scan() refuses anyway. With one, the parameters
    // are checked for the new mode before the settings are drawn again.
    if (const auto held = par()) {
        held->active_mode = on ? DRX_PAR_IMAGE : DRX_PAR_SCAN;
        drx_par_do_update(*held, DRX_PAR_CHECK_ALL, 8);
        clv_settings_refresh(settings);
    }
}

std::vector<signal_command> clv_quick_scan::scan_commands()
{
    return {
        {"signal-pad-single-scan", [this] { return scan(false); }},
        {"signal-pad-batch-scan", [this] { return scan(true); }},
        {"signal-script-state-changed", BESIDE_ANYTHING, [this] { show_activity(); }},
        {"signal-pad-scan-stop", BESIDE_ANYTHING,
         [this] {
             // The soft stop of the engine, whereas "signal-stop" goes through stop() to
             // drx_scan_stop, which keep_pages also uses before it waits for the end.
             signal_hotkey_set_stop();
             drx_scan_soft_stop(*engine);
         }},
        {"signal-stop", BESIDE_ANYTHING, [this] { stop(); }},
        {"signal-pad-toggle-rescan",
         [this](const script_signal_call &now) { set_rescan(script_signal_check_on_off(now.message)); }},
    };
}
