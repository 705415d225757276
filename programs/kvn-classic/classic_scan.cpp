#include "classic_scan.h"

#include "clv_disp.h"

#include "dialog/clv_status.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "foundation/status_text.h"
#include "image/clv_img_load.h"
#include "image/img_type.h"
#include "platform/gui_call.h"
#include "platform/stop.h"
#include "platform/sync_files.h"
#include "scan/scan_message.h"
#include "scan/scan_request.h"
#include "scanner/drx_err.h"
#include "settings/clv_settings.h"

#include <climits>
#include <cstring>
#include <unistd.h>
#include <utility>

using namespace std::chrono_literals;

namespace
{

enum : unsigned {
    PRESS_START = 8,
    NO_SCAN_DIR = 10008,
    TOO_MANY_PAGES = 10013,
    NO_TRACE_DIR = 10014,
    CONNECT = 20001,
    GET_PREVIEW = 20002,
    GET_IMAGE = 20004,
    READY = 20008,
    SET_PARAMETERS = 20009,
    START_SCAN = 20010,
    DISCONNECT = 20011,
    WAIT_FOR_START = 20012,
    SHOW_PREVIEW = 20014,
    SCAN_STOPPED = 20017,
    WAIT_FOR_ANSWER = 20018,
    BATCH_WAIT = 20019,
};

} // namespace

classic_scan::classic_scan(classic_job &job, const shown_in &window)
    : job_(job), widgets_(window), engine_(drx_scan_new("", ""))
{
    // Errors and warnings have the texts of all programs; the steps are told in this one's own words.
    scan_message_follow(*engine_, [this](const scan_message &message) { tell_user(message); });
    const auto follow = [this](int type, int (classic_scan::*step)()) {
        drx_scan_set_callback(*engine_, type, [this, step](drx_scan_engine &) { return (this->*step)(); });
    };
    follow(DRX_SET_PAR, &classic_scan::send_settings);
    follow(DRX_SCAN_SEQ_START_FUNC, &classic_scan::scan_begins);
    follow(DRX_SEQ_START_FUNC, &classic_scan::page_begins);
    follow(DRX_AFTER_PREVIEW_FUNC, &classic_scan::preview_came);
    follow(DRX_AFTER_IMAGE_FUNC, &classic_scan::image_came);
    follow(DRX_STATUS_FUNC, &classic_scan::step_begins);
    follow(DRX_STOP_FUNC, &classic_scan::ended);
    drx_scan_set_callback(*engine_, DRX_ERROR_FUNC,
                          [this, tell_user = engine_->callbacks[DRX_ERROR_FUNC]](drx_scan_engine &) {
                              return failed(tell_user);
                          });
    for (int type : {DRX_BATCH_DELAY_FUNC, DRX_BATCH_START_DELAY_FUNC})
        drx_scan_set_callback(*engine_, type, [this](drx_scan_engine &) { return tell(BATCH_WAIT), 0; });
}

// The engine ends a run by its callbacks, which still use engine_: no reset() here, which empties it first.
classic_scan::~classic_scan() { next_ = std::nullopt; }

// ---- on the GUI thread ----

bool classic_scan::start(scan_kind kind, int again)
{
    const request wanted = {kind, again};
    if (!is_running_)
        run(wanted);
    else if (is_ending_)
        next_ = wanted;
    else if (again >= 0 && may_change()) // the scanner waits for its button already
        again_ = again;
    else
        return false;
    return true;
}

void classic_scan::stop()
{
    next_ = std::nullopt;
    if (!is_running_)
        return;
    drx_scan_stop(*engine_);
    is_ending_ = true; // its page has a number until the end: the image may just have come
    clv_status_put(widgets_.status, nullptr, CLV_STATUS_ANIMATE_OFF);
}

bool classic_scan::end(std::chrono::milliseconds patience)
{
    stop();
    const auto latest = std::chrono::steady_clock::now() + patience;
    gui_call_while(engine_.get(), [&] {
        while (drx_scan_busy(*engine_) && std::chrono::steady_clock::now() < latest)
            std::this_thread::sleep_for(10ms);
    });
    return !drx_scan_busy(*engine_);
}

std::shared_ptr<void> classic_scan::question()
{
    const auto open = std::make_shared<int>();
    question_ = open;
    return open;
}

// For each run: the job may be another one, or its folders may have gone.
bool classic_scan::make_folders()
{
    const std::string previews = job_.scan_dir + "/previews";
    const struct {
        const std::string &path;
        unsigned failure;
    } folders[] = {{job_.scan_dir, NO_SCAN_DIR}, {previews, NO_SCAN_DIR}, {job_.trace_dir, NO_TRACE_DIR}};
    for (const auto &[path, failure] : folders)
        if (!path.empty() && cre_dir(nullptr, path.c_str()) != CRE_DIR_OK) {
            LogPrint(LOG_TIME, "classic_scan: ERROR cannot create >%s<\n", path.c_str());
            tell(failure, CLV_STATUS_TELL_ERROR);
            return false;
        }
    return true;
}

// Of files on their way: they lie beside the pages, so that they become some in one step. Another program may
// scan into the same folder; what one that was killed has left there is written over.
std::string classic_scan::take_prefix()
{
    for (int number = 0;; ++number) {
        const std::string prefix = ".scan-" + std::to_string(number);
        const auto result = names_.take(job_.scan_dir + "/" + prefix + ".lock");
        if (result == file_lock::LOCKED)
            return prefix + "-";
        if (result != file_lock::HELD_BY_ANOTHER)
            return prefix + "-" + std::to_string(getpid()) + "-";
    }
}

void classic_scan::run(const request &wanted)
{
    if (!make_folders())
        return;
    request_ = wanted;
    again_ = wanted.again;
    waits_ = false; // until the scanner has told its settings
    const bool is_batch = wanted.kind == BATCH;
    const int delay = is_batch ? job_.batch_wait_time : 0;
    drx_scan_set_batch_wait(*engine_, delay);
    drx_scan_set_batch_start_wait(*engine_, pages_made_ > 0 ? delay : 0);
    const int result = scan_start(
        *engine_, {.host = job_.addresse,
                   .proxy = job_.proxy,
                   .mode = (fetches_only ? 0u : unsigned{DRX_SCAN}) | DRX_SCAN_IMAGE | DRX_SCAN_PREVIEW,
                   .count = is_batch || is_remote ? INT_MAX : 0,
                   .directory = job_.scan_dir,
                   .prefix = take_prefix(),
                   .first_number = 0,
                   .check_settings = false,
                   .activity = ACTIVE_SCAN});
    if (result != DRX_SCAN_OK) {
        const scan_message refused = scan_message_refused(result);
        clv_status_put(widgets_.status, refused.text.c_str(), refused.flags);
        return;
    }
    is_running_ = true;
    is_ending_ = stop_was_pressed_ = false;
    clv_disp_set_scan_active(widgets_.disp, true);
    if (is_batch)
        gtk_widget_set_sensitive(widgets_.settings, FALSE);
    clv_status_put(widgets_.status, nullptr, CLV_STATUS_ANIMATE_ON);
}

bool classic_scan::take_page()
{
    const int again = std::exchange(again_, -1);
    replaces_ = again >= 0 && again <= job_.scan_file_nr; // else it was deleted, and its number is free
    if (replaces_)
        page_ = job_page(job_, again);
    else if (auto next = job_next_page(job_))
        page_ = *next;
    else
        return false;
    clv_disp_set_scanning(widgets_.disp, page_.number);
    return true;
}

void classic_scan::drop_page()
{
    const int number = std::exchange(page_.number, -1);
    if (number < 0)
        return;
    if (!replaces_)
        job_drop_page(job_, number);
    clv_disp_set_scanning(widgets_.disp, -1);
}

void classic_scan::give_up()
{
    is_ending_ = true;
    clv_status_put(widgets_.status, nullptr, CLV_STATUS_ANIMATE_OFF);
    drop_page();
}

void classic_scan::finish()
{
    give_up();
    names_.release();
    is_running_ = false;
    clv_disp_set_scan_active(widgets_.disp, false);
    gtk_widget_set_sensitive(widgets_.settings, TRUE);
    clv_status_put(widgets_.status, status_get_str(READY).text.c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_IDLE);
    if (engine_->has_sheet)
        misses_sheet_ = true;
    if (misses_sheet_) {
        const scan_message message = scan_message_broken_off();
        clv_status_put(widgets_.status, message.text.c_str(), message.flags);
    }
    if (stop_was_pressed_ && stop_pressed)
        stop_pressed();
    else if (const auto next = std::exchange(next_, std::nullopt))
        run(*next);
}

// ---- on the engine's thread ----

bool classic_scan::on_gui(const std::function<void()> &work)
{
    return gui_call(work, drx_scan_stop_token(*engine_));
}

void classic_scan::tell(unsigned code, uint32_t flags)
{
    std::string text = status_get_str(code).text;
    if (!(flags & CLV_STATUS_ERROR)) {
        flags |= CLV_STATUS_WORK;
        if (misses_sheet_) // whoever scans on in haste has not read it yet
            text += "  ·  " + scan_message_broken_off().text;
    }
    clv_status_put(widgets_.status, text.c_str(), CLV_STATUS_DISPLAY | flags, drx_scan_stop_token(*engine_));
}

// A warning does not stop the hands on the paper, unless a page is damaged.
void classic_scan::tell_user(const scan_message &message)
{
    const int code = engine_->error_code;
    const bool waits = !(message.flags & CLV_STATUS_WARNING) || code == DRX_API_WARN_TIFF_TRUNCATED ||
                       code == DRX_API_WARN_JPEG_TRUNCATED;
    clv_status_put(widgets_.status, message.text.c_str(),
                   waits ? message.flags : message.flags & ~uint32_t{CLV_STATUS_POPUP_OK}, message.stop);
    if (!waits)
        stop_wait(message.stop, 2s); // to be read
}

// The user may change them between the scans.
int classic_scan::send_settings()
{
    if (is_remote)
        return 0;
    std::string settings;
    const bool goes_on = on_gui([&] {
        settings = clv_settings_get_par_str(widgets_.settings);
        if (settings.empty() || settings == job_.settings)
            return;
        job_.settings = settings;
        cfg_write_job(job_);
    });
    engine_->config.pedantic = true; // no page comes with other settings than those on show
    engine_->config.scan_list.clear();
    if (!settings.empty())
        drx_scan_par_add_par_str(engine_->config.scan_list, settings.c_str(), DRX_FRONT);
    return goes_on ? 0 : 1;
}

int classic_scan::scan_begins()
{
    const auto mode = drx_par_str_get_par(engine_->settings.c_str(), "scanmode");
    waits_ = mode && clv_str_same(*mode, "wait");
    const bool goes_on = request_.kind == BATCH || (is_remote && waits_);
    if (!goes_on)
        drx_scan_batch_stop(*engine_);
    return waits_ ? 0 : page_begins();
}

int classic_scan::page_begins()
{
    engine_->image_number = 0; // the last one's file has become a page
    for (bool was_told = false;; was_told = true) {
        bool is_asked = false, has_page = true;
        const bool is_stopped = !on_gui([&] {
            is_asked = !question_.expired();
            if (!is_asked && page_.number < 0)
                has_page = take_page();
            if (!has_page)
                give_up();
        });
        if (is_stopped)
            return 1;
        if (!has_page)
            return tell(TOO_MANY_PAGES, CLV_STATUS_TELL_ERROR), 1;
        if (!is_asked)
            return 0;
        if (!was_told)
            tell(WAIT_FOR_ANSWER);
        stop_wait(drx_scan_stop_token(*engine_), 50ms);
    }
}

int classic_scan::preview_came()
{
    tell(SHOW_PREVIEW);
    bool is_seen = false;
    on_gui([&] { is_seen = clv_disp_wants_preview(widgets_.disp, page_.number); });
    if (!is_seen)
        return 0;
    const auto preview = clv_load_image(engine_->preview.path.c_str()).image;
    if (preview)
        on_gui([&] { clv_disp_put_preview(widgets_.disp, page_.number, preview); });
    return 0;
}

int classic_scan::image_came()
{
    const std::string image = engine_->image.path, preview = engine_->preview.path;
    const char *const extension =
        clv_get_img_ext(engine_->image.type == IMG_TYPE_NONE ? int(IMG_TYPE_JPEG) : engine_->image.type);
    std::string page;
    int failure = 0;
    if (replaces_ && !sync_files({image})) // else a power cut could take both
        failure = errno;
    const auto put_page = [&] {
        failure = job_put_page(job_, page_, replaces_, image, extension, preview);
        if (failure)
            return;
        page = page_.image + "." + extension;
        ++pages_made_;
        misses_sheet_ = false;
        clv_disp_put_page(widgets_.disp, std::exchange(page_.number, -1));
    };
    const bool goes_on = failure || gui_call(put_page); // also when it is stopped now
    if (!goes_on)
        return DRX_API_ERR_INTERUPTED;
    if (!failure && !sync_files({page}))
        failure = errno;
    if (!failure)
        return 0;
    LogPrint(LOG_TIME, "classic_scan: ERROR >%s< %s\n", image.c_str(), strerror(failure));
    engine_->drx->err_typ = DRX_IS_ERROR; // whatever the scanner said of the image
    return DRX_API_ERR_WRITE_FILE;
}

int classic_scan::step_begins()
{
    switch (engine_->status_code) {
    case DRX_SCAN_STATUS_OPEN: tell(CONNECT); break;
    case DRX_SCAN_STATUS_SET_PAR: tell(SET_PARAMETERS); break;
    case DRX_SCAN_STATUS_SCAN: tell(waits_ ? WAIT_FOR_START : START_SCAN); break;
    case DRX_SCAN_STATUS_PREVIEW: tell(GET_PREVIEW); break;
    case DRX_SCAN_STATUS_IMAGE: tell(GET_IMAGE); break;
    case DRX_SCAN_STATUS_CLOSE: tell(DISCONNECT); break;
    case DRX_SCAN_STATUS_WAITING: // there was no document. The next try has a number of its own
        tell(PRESS_START);
        on_gui([&] {
            if (page_.number >= 0 && !replaces_)
                take_page();
        });
        break;
    default: break;
    }
    return 0;
}

// Once the user has read why, the next scan may begin: it goes on with this page's number.
int classic_scan::failed(const drx_scan_callback &tell_user)
{
    const bool is_stopped = drx_scan_stop_token(*engine_).stop_requested();
    gui_call([&] {
        give_up();
        stop_was_pressed_ = !is_stopped && engine_->error_code == DRX_ERR_STOP_PRESSED;
    });
    if (is_stopped)
        return tell(SCAN_STOPPED), 1;
    return tell_user(*engine_);
}

int classic_scan::ended()
{
    for (const drx_scan_file *file : {&engine_->image, &engine_->preview})
        if (!file->path.empty())
            clv_unlink(file->path.c_str());
    gui_call([this] { finish(); });
    return 0;
}
