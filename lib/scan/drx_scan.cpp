/*
 * Starts, stops and configures scan runs that work on a thread of their own, and calls back into
 * the program at their steps. The flag `busy` is the gate: a start and a settings change both
 * claim it with an exchange, so whichever comes second is refused. The mutex `stopping` guards
 * what a stop touches, and it is held while a start prepares the new run. A new run's thread first
 * joins the one before it, then resets the counters and enters drx_scan_thread. The steps reach
 * the callback table through drx_scan_call, whose answer goes back to the caller.
 */
#include "scan/drx_scan.h"

#include "foundation/clv_dir.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "platform/gui_call.h"
#include "scan/drx_scan_run.h"
#include "scanner/drx_command.h"

#include <algorithm>
#include <system_error>
#include <utility>

namespace
{
// Names for the log only; a callback works without an entry. DRX_PROGRESS_FUNC is left out on
// purpose: its lookup in drx_scan_call gives no name, so a download does not write log lines for
// each block.
constexpr name_id CALLBACKS[] = {
    {"DRX_BEFORE_IMAGE_FUNC", DRX_BEFORE_IMAGE_FUNC},
    {"DRX_AFTER_IMAGE_FUNC", DRX_AFTER_IMAGE_FUNC},
    {"DRX_BEFORE_PREVIEW_FUNC", DRX_BEFORE_PREVIEW_FUNC},
    {"DRX_AFTER_PREVIEW_FUNC", DRX_AFTER_PREVIEW_FUNC},
    {"DRX_BEFORE_THUMBNAIL_FUNC", DRX_BEFORE_THUMBNAIL_FUNC},
    {"DRX_AFTER_THUMBNAIL_FUNC", DRX_AFTER_THUMBNAIL_FUNC},
    {"DRX_BEFORE_SPECIAL_FUNC", DRX_BEFORE_SPECIAL_FUNC},
    {"DRX_AFTER_SPECIAL_FUNC", DRX_AFTER_SPECIAL_FUNC},
    {"DRX_ERROR_FUNC", DRX_ERROR_FUNC},
    {"DRX_STATUS_FUNC", DRX_STATUS_FUNC},
    {"DRX_DEBUG_FUNC", DRX_DEBUG_FUNC},
    {"DRX_START_FUNC", DRX_START_FUNC},
    {"DRX_STOP_FUNC", DRX_STOP_FUNC},
    {"DRX_SCAN_SEQ_START_FUNC", DRX_SCAN_SEQ_START_FUNC},
    {"DRX_SCAN_SEQ_END_FUNC", DRX_SCAN_SEQ_END_FUNC},
    {"DRX_INFO_FUNC", DRX_INFO_FUNC},
    {"DRX_SEQ_START_FUNC", DRX_SEQ_START_FUNC},
    {"DRX_SEQ_END_FUNC", DRX_SEQ_END_FUNC},
    {"DRX_WARNING_FUNC", DRX_WARNING_FUNC},
    {"DRX_BATCH_DELAY_FUNC", DRX_BATCH_DELAY_FUNC},
    {"DRX_BATCH_START_DELAY_FUNC", DRX_BATCH_START_DELAY_FUNC},
    {"DRX_AFTER_CHECK_IMAGE_FUNC", DRX_AFTER_CHECK_IMAGE_FUNC},
    {"DRX_AFTER_CHECK_PREVIEW_FUNC", DRX_AFTER_CHECK_PREVIEW_FUNC},
    {"DRX_AFTER_CHECK_THUMBNAIL_FUNC", DRX_AFTER_CHECK_THUMBNAIL_FUNC},
    {"DRX_AFTER_INFO_FUNC", DRX_AFTER_INFO_FUNC},
    {"DRX_SET_PAR", DRX_SET_PAR},
    {"DRX_SCAN_BEFORE_SCAN", DRX_SCAN_BEFORE_SCAN},
    {"DRX_SCAN_AFTER_SCAN", DRX_SCAN_AFTER_SCAN},
};

// What a run does next, in the words of the log.
constexpr name_id STEPS[] = {
    {"is ready", DRX_SCAN_STATUS_READY},
    {"has started", DRX_SCAN_STATUS_STARTED},
    {"opens a session", DRX_SCAN_STATUS_OPEN},
    {"sets the scanner", DRX_SCAN_STATUS_SET_PAR},
    {"scans", DRX_SCAN_STATUS_SCAN},
    {"fetches the thumbnail", DRX_SCAN_STATUS_THUMBNAIL},
    {"has the thumbnail", DRX_SCAN_STATUS_THUMBNAIL + 1},
    {"fetches the preview", DRX_SCAN_STATUS_PREVIEW},
    {"has the preview", DRX_SCAN_STATUS_PREVIEW + 1},
    {"fetches the image", DRX_SCAN_STATUS_IMAGE},
    {"has the image", DRX_SCAN_STATUS_IMAGE + 1},
    {"closes the session", DRX_SCAN_STATUS_CLOSE},
    {"is over", DRX_SCAN_STATUS_END},
    {"waits for the start button or a document", DRX_SCAN_STATUS_WAITING},
    {"asks for the thumbnail", DRX_SCAN_STATUS_CHECK_THUMBNAIL},
    {"asks for the preview", DRX_SCAN_STATUS_CHECK_PREVIEW},
    {"asks for the image", DRX_SCAN_STATUS_CHECK_IMAGE},
    {"checks the settings", DRX_SCAN_STATUS_CHECK_SETTINGS},
};

// A std::string must not be built from a null pointer, so null becomes the empty text here.
std::string text_of(const char *text) { return text ? text : ""; }

// Makes a change that no run may see, and keeps runs from starting meanwhile.
int configure(drx_scan_engine &engine, const std::function<int()> &change)
{
    // The exchange tests and claims in one step: of two threads that arrive together, just one
    // reads false. A change must not call configure itself, since it would find the flag set and
    // be refused.
    if (engine.busy.exchange(true)) {
        LogPrint(LOG_TIME, "drx_scan: refused, thread is running\n");
        return DRX_SCAN_RUNNING;
    }
    int result = change();
    engine.busy = false;
    // drx_scan_wait sleeps on this same flag, so a settings change has to wake it just as the end
    // of a run does.
    engine.busy.notify_all();
    return result;
}

// The type_identity_t keeps `value` out of the deduction, so T comes from the setting alone. That
// lets a caller pass `{}` for a vector or a const char * for a string, and have it converted.
template <class T>
int store(drx_scan_engine &engine, T &setting, const std::type_identity_t<T> &value)
{
    return configure(engine, [&] {
        setting = value;
        return DRX_SCAN_OK;
    });
}

int store_directory(drx_scan_engine &engine, std::string &setting, const char *directory)
{
    // Null is refused, but "" is a valid value: it skips the creation and is stored.
    if (!directory)
        return DRX_SCAN_NO_DIRECTORY;
    // A failure is only logged and the path is stored all the same, so DRX_SCAN_OK does not prove
    // that the directory exists.
    if (*directory && cre_dir(nullptr, directory) != CRE_DIR_OK)
        LogPrint(LOG_TIME, "drx_scan: ERROR: cannot create >%s<\n", directory);
    return store(engine, setting, directory);
}

// The side goes to the parser with the text; only the back list passes DRX_BACK, the others take
// the default.
int add_par(drx_scan_engine &engine, drx_scan_par &list, const char *text, int side = DRX_FRONT)
{
    if (!text)
        return DRX_SCAN_BAD_ARGUMENT;
    return configure(engine, [&] {
        drx_scan_par_add_par_str(list, text, side);
        return DRX_SCAN_OK;
    });
}

// Does not claim `busy` itself: both callers run it inside configure, where a second claim would
// be refused.
int delete_lists(drx_scan_engine &engine)
{
    auto &config = engine.config;
    for (drx_scan_par *each :
         {&config.scan_list, &config.list_list, &config.image_list, &config.front_list, &config.back_list})
        each->clear();
    // This is an index into the scan list, so it must go back to 0 when that list is emptied.
    engine.next_scan_par = 0;
    return DRX_SCAN_OK;
}

// Runs on the new thread once the last one is joined, so these fields are not reset while an
// earlier stop callback still reads them. A negative number keeps the engine's own: after a run
// that left it at 8, a start with -1 goes on at 8.
void begin_run(drx_scan_engine &engine, int image_number, unsigned mode)
{
    if (image_number >= 0)
        engine.image_number = image_number;
    engine.mode = mode;
    engine.error_code = engine.image_count = engine.split_count = 0;
    engine.has_sheet = false;
    engine.settings.clear();
    drx_scan_thread(engine);
}
} // namespace

std::unique_ptr<drx_scan_engine> drx_scan_new(const char *host, const char *proxy,
                                              std::shared_ptr<drx_req> connection)
{
    auto engine = std::make_unique<drx_scan_engine>();
    // Has to be read before the next line moves the connection away. With a given connection, host
    // and proxy are ignored, as it already has its own.
    engine->owns_session = !connection;
    engine->drx = connection ? std::move(connection) : drx_new_req();
    if (engine->owns_session) {
        drx_set_host(*engine->drx, host);
        drx_set_proxy(*engine->drx, proxy);
    }
    return engine;
}

// Closing comes first, so that no start can slip in after the stop. The inner block must end
// before drx_scan_stop, which locks the same mutex. The join goes through gui_call_while because a
// callback may be waiting for the GUI thread, and a plain join there would leave both waiting for
// each other.
drx_scan_engine::~drx_scan_engine()
{
    {
        std::lock_guard lock(stopping);
        is_closing = true; // its stop callback may want to scan on
    }
    drx_scan_stop(*this);
    gui_call_while(this, [this] {
        if (thread.joinable())
            thread.join();
    });
}

// The type is used as an index unchecked, so it must lie below DRX_SCAN_CALLBACKS.
int drx_scan_call(drx_scan_engine &engine, drx_scan_callback_type type)
{
    return drx_scan_call(engine, type, engine.callbacks[type]);
}

// Takes the function apart from the type, so one from outside the table gets the same logging and
// the same guard. An empty function answers 0, which lets the run go on.
int drx_scan_call(drx_scan_engine &engine, drx_scan_callback_type type, const drx_scan_callback &callback)
{
    if (!callback)
        return 0;
    // None for what comes with every block, and for steps, which have their own line.
    const char *name = type == DRX_STATUS_FUNC ? nullptr : trans_id_str(CALLBACKS, type, nullptr);
    if (type == DRX_ERROR_FUNC && engine.error_code == DRX_ERR_STOP_PRESSED) // which is none
        name = "stopped";
    if (name)
        LogPrint(LOG_TIME, "drx_scan: entry %s: status %d, error %d\n", name, engine.status_code,
                 engine.error_code);
    // Stands as the answer if the callback throws, so an exception counts as an interruption.
    // Caught here, it does not leave the run's thread, which would end the program.
    int answer = DRX_API_ERR_INTERUPTED;
    try {
        answer = callback(engine);
    } catch (const std::exception &fault) {
        LogPrint(LOG_TIME, "drx_scan: ERROR in a callback: %s\n", fault.what());
    }
    if (name && answer)
        LogPrint(LOG_TIME, "drx_scan: exit(%d) %s\n", answer, name);
    return answer;
}

int drx_scan_call_status(drx_scan_engine &engine, int status)
{
    // Stored before the call, because the callback gets no argument but the engine and reads the
    // step from there.
    engine.status_code = status;
    LogPrint(LOG_TIME, "drx_scan: %s\n", trans_id_str(STEPS, status, "next step"));
    return drx_scan_call(engine, DRX_STATUS_FUNC);
}

void drx_scan_has_begun(drx_scan_engine &engine)
{
    // `active` is also changed by the start and the stop functions, which may be called from other
    // threads.
    std::lock_guard lock(engine.stopping);
    engine.active.is_beginning(false);
}

// ---- runs ----

int drx_scan_start(drx_scan_engine &engine, int image_number, unsigned mode)
{
    // Held to the end of the function: a stop from another thread comes either before the new run
    // is set up or after `is_running` and `active` are in place.
    std::unique_lock lock(engine.stopping);
    // The order matters: while closing, the exchange is not reached, so `busy` is not claimed and
    // need not be given back.
    if (engine.is_closing || engine.busy.exchange(true)) {
        LogPrint(LOG_TIME, "drx_scan_start: thread is running\n");
        return DRX_SCAN_RUNNING;
    }
    // A stop_source cannot be reset once a stop was requested, so each run gets a new one. The
    // other flags may also be left over from the last run and would end this one at once.
    engine.stop = std::stop_source();
    engine.soft_stop = engine.batch_stop = false;
    drx_set_stop(*engine.drx, false);
    try {
        // The last run may still be in its stop callback, which perhaps starts this one.
        engine.thread = std::jthread(
            [&engine, image_number, mode](std::jthread last) {
                // The old thread is moved in as an argument, which leaves `engine.thread` empty
                // before the assignment. Otherwise the assignment would join the old thread here,
                // and a start from within a stop callback would be a thread joining itself.
                const gui_caller its(&engine);
                if (last.joinable())
                    last.join();
                begin_run(engine, image_number, mode);
            },
            std::move(engine.thread));
        engine.is_running = true;
        engine.active = running(engine.config.activity, engine.config.job);
        // A count of 0 or 1 is a single scan, 2 or more is a batch.
        engine.scan_count < 2 ? engine.active.is_single() : engine.active.is_beginning();
    } catch (const std::system_error &fault) {
        LogPrint(LOG_TIME, "drx_scan_start: create thread FAILED %s\n", fault.what());
        engine.busy = false;
        return DRX_SCAN_NO_THREAD;
    }
    return DRX_SCAN_OK;
}

bool drx_scan_busy(const drx_scan_engine &engine) { return engine.busy; }

void drx_scan_wait(drx_scan_engine &engine)
{
    // Returns at once when the flag is already false. A settings change holds the same flag, so
    // this may wait for one of those too.
    gui_call_while(&engine, [&] { engine.busy.wait(true); });
}

void drx_scan_stop(drx_scan_engine &engine)
{
    std::lock_guard lock(engine.stopping);
    // Without a run the connection is left alone, since it may be shared with others outside the
    // engine.
    if (!engine.is_running)
        return;
    engine.active.ends_soon();
    // Two separate things are ended: whatever waits on the token, and the request that is under
    // way on the connection.
    engine.stop.request_stop();
    drx_stop(*engine.drx);
}

void drx_scan_soft_stop(drx_scan_engine &engine)
{
    std::lock_guard lock(engine.stopping);
    // In a batch of 5, a soft stop between two scans does nothing at all. With a count of 1 it
    // still marks the activity as ending, though there is no scan to break off.
    if (engine.is_scanning || engine.scan_count < 2) // also while its images come
        engine.active.ends_soon();
    if (!engine.is_scanning)
        return;
    // Set before the connection is stopped, so that the flag can already be read when the request
    // breaks off. The stop token stays untouched, which sets this apart from drx_scan_stop.
    engine.soft_stop = true;
    drx_stop(*engine.drx);
}

void drx_scan_batch_stop(drx_scan_engine &engine)
{
    // The connection is not stopped, so a scan at work is not cut short. The flag stays set until
    // the next start clears it.
    std::lock_guard lock(engine.stopping);
    engine.active.ends_soon();
    engine.batch_stop = true;
}

void drx_scan_over(drx_scan_engine &engine)
{
    // Declared before the lock guard, hence destroyed after it: locals go in reverse order.
    running over; // outside the lock
    std::lock_guard lock(engine.stopping);
    if (!engine.is_running) // else the next run goes on with it
        over = std::move(engine.active);
}

std::stop_token drx_scan_stop_token(drx_scan_engine &engine)
{
    // drx_scan_start replaces the source under this lock. A token belongs to the run it was taken
    // in, and a stop of a later run does not reach it, so fetch it anew for each run.
    std::lock_guard lock(engine.stopping);
    return engine.stop.get_token();
}

std::string drx_scan_build_status_text(const drx_scan_engine &engine, const char *text)
{
    // With "Failed", "A" and "B" this gives three lines: "Failed:", "A" and "B". A null text
    // leaves the colon alone on the first.
    return text_of(text) + ":\n" + engine.status1 + "\n" + engine.status2;
}

// ---- settings ----

int drx_scan_set_callback(drx_scan_engine &engine, int type, drx_scan_callback callback)
{
    // The table has 31 places, so 30 is accepted and 31 refused. An empty callback is allowed and
    // switches its step off.
    if (type < 0 || type >= DRX_SCAN_CALLBACKS)
        return DRX_SCAN_NO_CALLBACK;
    return store(engine, engine.callbacks[type], callback);
}

int drx_scan_set_host(drx_scan_engine &engine, const char *host)
{
    if (!host)
        return DRX_SCAN_NO_HOST;
    return configure(engine, [&] {
        drx_set_host(*engine.drx, host);
        // Set within the same claim of `busy` as the new host, so no run can start with one and
        // without the other.
        engine.needs_info = true;
        return DRX_SCAN_OK;
    });
}

int drx_scan_set_proxy(drx_scan_engine &engine, const char *proxy)
{
    if (!proxy)
        return DRX_SCAN_NO_HOST;
    return configure(engine, [&] {
        drx_set_proxy(*engine.drx, proxy);
        engine.needs_info = true;
        return DRX_SCAN_OK;
    });
}

int drx_scan_set_customer_flags(drx_scan_engine &engine, unsigned flags)
{
    // Flags are only added: 0x4 after 0x1 gives 0x5.
    return store(engine, engine.drx->customer_flags, engine.drx->customer_flags | flags);
}

int drx_scan_set_activity(drx_scan_engine &engine, activity_kind activity, const std::string &job)
{
    const int result = store(engine, engine.config.activity, activity);
    return result == DRX_SCAN_OK ? store(engine, engine.config.job, job) : result;
}

int drx_scan_set_capture_dir(drx_scan_engine &engine, const char *directory, unsigned kinds)
{
    int result = store_directory(engine, engine.config.capture_dir, directory);
    // The kinds are stored only if the directory was, so a null directory or a refusal leaves them
    // as they were.
    return result == DRX_SCAN_OK ? store(engine, engine.config.capture_kinds, kinds) : result;
}

int drx_scan_set_tmp_dir(drx_scan_engine &engine, const char *directory)
{
    return store_directory(engine, engine.config.tmp_dir, directory);
}

int drx_scan_set_prefix(drx_scan_engine &engine, const char *prefix)
{
    return store(engine, engine.config.prefix, text_of(prefix));
}

int drx_scan_set_info(drx_scan_engine &engine, const char *name, std::variant<int, std::string> value)
{
    if (!name)
        return DRX_SCAN_BAD_ARGUMENT;
    return configure(engine, [&] {
        // Appends without looking for the name, so the same name set twice gives two entries, in
        // the order of the calls.
        engine.config.info_lines.emplace_back(name, std::move(value));
        return DRX_SCAN_OK;
    });
}

int drx_scan_clr_info(drx_scan_engine &engine) { return store(engine, engine.config.info_lines, {}); }

// Needs no claim, as the count is atomic and may change during a run. A negative count becomes 0.
void drx_scan_set_scan_count(drx_scan_engine &engine, int count) { engine.scan_count = std::max(count, 0); }

int drx_scan_set_image_wait(drx_scan_engine &engine, int seconds)
{
    return store(engine, engine.config.image_wait, seconds);
}

int drx_scan_set_batch_wait(drx_scan_engine &engine, int seconds)
{
    return store(engine, engine.config.batch_wait, seconds);
}

int drx_scan_set_batch_start_wait(drx_scan_engine &engine, int seconds)
{
    return store(engine, engine.config.batch_start_wait, seconds);
}

int drx_scan_set_rescan_image(drx_scan_engine &engine, const char *path)
{
    return store(engine, engine.config.rescan_image, text_of(path));
}

int drx_scan_set_flags(drx_scan_engine &engine, unsigned flags)
{
    return store(engine, engine.config.flags, engine.config.flags | flags);
}

int drx_scan_clr_flags(drx_scan_engine &engine, unsigned flags)
{
    // The complement keeps the other bits: 0x3 without 0x2 leaves 0x1.
    return store(engine, engine.config.flags, engine.config.flags & ~flags);
}

int drx_scan_set_pedantic(drx_scan_engine &engine, bool on)
{
    return store(engine, engine.config.pedantic, on);
}

int drx_scan_set_check_settings(drx_scan_engine &engine, bool on)
{
    return store(engine, engine.config.check_settings, on);
}

int drx_scan_set_check_w_h(drx_scan_engine &engine, bool on)
{
    return store(engine, engine.config.check_w_h, on);
}

// ---- parameter strings ----

int drx_scan_add_par_scan(drx_scan_engine &engine, const char *text)
{
    return add_par(engine, engine.config.scan_list, text);
}

int drx_scan_add_par_list(drx_scan_engine &engine, const char *text)
{
    return add_par(engine, engine.config.list_list, text);
}

int drx_scan_add_par_image(drx_scan_engine &engine, const char *text)
{
    return add_par(engine, engine.config.image_list, text);
}

int drx_scan_add_par_image_front(drx_scan_engine &engine, const char *text)
{
    return add_par(engine, engine.config.front_list, text);
}

int drx_scan_add_par_image_back(drx_scan_engine &engine, const char *text)
{
    return add_par(engine, engine.config.back_list, text, DRX_BACK);
}

int drx_scan_del_par_all(drx_scan_engine &engine)
{
    return configure(engine, [&] { return delete_lists(engine); });
}

int drx_scan_reset(drx_scan_engine &engine)
{
    return configure(engine, [&] {
        // The lists are emptied even if the scanner's reset fails; its result is what the caller
        // gets. `busy` is held during the request, so a start is refused until it has returned.
        int result = drx_reset(*engine.drx, "settings");
        delete_lists(engine);
        return result;
    });
}
