/*
 * Carries out a scan job: drx_scan_thread builds a runner, which connects and scans until its
 * count is used up or something ends it, and end_run then frees the engine. Each scan sends the
 * parameters, has the sheet scanned, and fetches the files for each side or list entry, with
 * callbacks in between that can end the run. Steps return codes, which must() turns into a report
 * and a run_ended exception, so callers need not check them. The engine is shared with the caller,
 * while drx_scan_run holds the counters and settings of this run.
 */
#include "scan/drx_scan_run.h"

#include "foundation/log.h"
#include "foundation/name_table.h"
#include "platform/stop.h"
#include "scanner/drx_command.h"
#include "scanner/drx_info.h"

#include <algorithm>
#include <ctime>
#include <utility>

using namespace std::chrono_literals;

namespace
{
// Thrown by whatever ends a run before its time: an error, a callback's answer, a stop.
struct run_ended {
};

// Without one of these there is nothing to fetch, so take_images() and take_sides() then send no
// image parameters.
constexpr unsigned FILES = DRX_SCAN_IMAGE | DRX_SCAN_PREVIEW | DRX_SCAN_THUMBNAIL;
constexpr auto EVENT_PAUSE = 100ms; // between two questions for a pressed button

// Serves only the log line in drx_scan_thread.
constexpr name_id MODES[] = {
    {"SCAN", DRX_SCAN},
    {"IMAGE", DRX_SCAN_IMAGE},
    {"PREVIEW", DRX_SCAN_PREVIEW},
    {"THUMBNAIL", DRX_SCAN_THUMBNAIL},
    {"INFO", DRX_SCAN_INFO},
    {"KVN", DRX_SCAN_KVN},
    {"FIRST_PAR_SCAN", DRX_SCAN_FIRST_PAR_SCAN},
    {"CHECK_THUMBNAIL", DRX_SCAN_CHECK_THUMBNAIL},
    {"CHECK_PREVIEW", DRX_SCAN_CHECK_PREVIEW},
    {"CHECK_IMAGE", DRX_SCAN_CHECK_IMAGE},
    {"PROGRESS", DRX_SCAN_PROGRESS},
    {"EVENTS", DRX_SCAN_EVENTS},
    {"CONTINUOUS", DRX_SCAN_CONTINUOUS},
};

class runner
{
public:
    // run_ binds a reference to *engine.drx at once, so the engine must have its request before a
    // runner is built.
    explicit runner(drx_scan_engine &engine) : engine_(engine), run_{engine} {}

    void run()
    {
        connect();
        const auto &config = engine_.config;
        if (engine_.scan_count > 1)
            wait(config.batch_start_wait, DRX_BATCH_START_DELAY_FUNC, true);
        // Three list entries with a scan_count of 2 make 6 scans; an empty list or a count of 0
        // still gives one. scan() may add to the number while the loop runs.
        int64_t scans_left =
            int64_t(std::max<size_t>(config.scan_list.size(), 1)) * std::max<int>(engine_.scan_count, 1);
        for (; scans_left > 0 && !engine_.batch_stop; --scans_left) {
            scans_left += scan();
            // The current scan is still counted here, so more than 1 means that another one
            // follows.
            if (scans_left > 1)
                wait(config.batch_wait, DRX_BATCH_DELAY_FUNC, true);
            LogSpeed(SPEED_CYCLE_END, "scan");
        }
        drx_scan_call_status(engine_, DRX_SCAN_STATUS_CLOSE);
    }

private:
    drx_scan_engine &engine_;
    drx_scan_run run_;
    bool has_all_ = false; // of the sheet: whoever stops now keeps it

    bool has(unsigned modes) const { return engine_.mode & modes; }

    // ---- how steps fail ----

    bool is_stopped() const { return run_.stop.stop_requested() && !has_all_; }

    // Once has_all_ is set, a stop passes unnoticed here and the sheet is finished; it counts
    // again after scan() has cleared the flag.
    void test_stop() const
    {
        if (is_stopped())
            throw run_ended();
    }

    [[noreturn]] void fail(int error)
    {
        // A step that fails after a stop is reported as the stop, not with its own error. The
        // callback's answer is ignored, since the run ends anyway.
        engine_.error_code = is_stopped() ? int(DRX_ERR_STOP_PRESSED) : error;
        drx_scan_call(engine_, DRX_ERROR_FUNC);
        throw run_ended();
    }

    // A callback that ends the run may leave an error to report. Without one it has told the user itself.
    void ask(drx_scan_callback_type type)
    {
        test_stop();
        // A warning that was let pass leaves its code here. Without the reset, a callback that
        // merely ends the run would be reported as that old error.
        engine_.error_code = 0;
        if (drx_scan_call(engine_, type) != 0) {
            if (engine_.error_code != 0)
                fail(engine_.error_code);
            throw run_ended();
        }
    }

    // Leaves it to the caller what a failure means.
    template <class... Arguments>
    int attempt(int (*step)(drx_scan_run &run, Arguments... arguments),
                std::type_identity_t<Arguments>... arguments)
    {
        test_stop();
        run_.drx.err_typ = DRX_NO_ERROR; // a request that cannot be sent leaves the last one's
        int result = step(run_, arguments...);
        if (result != DRX_OK) {
            LogPrint(LOG_TIME, "drx_scan: %s %d >%s<\n",
                     run_.stop.stop_requested() ? "stopped" : "ERROR/WARNING", result, drx_err_str(result));
            // Copied before the error or warning function is called, so that it finds the
            // scanner's status in the engine.
            engine_.status_typ = run_.drx.status_typ;
            engine_.status1 = run_.drx.status1;
            engine_.status2 = run_.drx.status2;
        }
        return result;
    }

    // Reports a failure, which ends the run unless it is a warning that the callback lets pass.
    template <class... Arguments>
    void must(int (*step)(drx_scan_run &run, Arguments... arguments),
              std::type_identity_t<Arguments>... arguments)
    {
        // The argument types are deduced from the step alone. Otherwise the reference parameter of
        // drx_scan_par_set would clash with the plain type deduced from the argument.
        int result = attempt(step, arguments...);
        if (result == DRX_OK)
            return;
        // DRX_ERR_SCANNER stays an error even when the request is marked as a warning. After a
        // stop, even a real warning goes to fail(), which reports the stop.
        bool is_warning = result == DRX_WARN_SCANNER || result == DRX_INFO_SCANNER ||
                          (result != DRX_ERR_SCANNER && run_.drx.err_typ == DRX_IS_WARNING);
        if (!is_warning || is_stopped())
            fail(result);
        engine_.error_code = result;
        if (drx_scan_call(engine_, DRX_WARNING_FUNC) != 0)
            throw run_ended();
    }

    // `for_scan`: which no longer comes when the batch is stopped.
    void wait(int seconds, drx_scan_callback_type countdown, bool for_scan = false)
    {
        const auto is_over = [&] { return for_scan && engine_.batch_stop; };
        auto next = std::chrono::steady_clock::now();
        for (int left = seconds; left > 0 && !is_over(); --left) {
            engine_.status_code = left;
            drx_scan_call(engine_, countdown);
            // Counted from the last due time, so the callback's own time does not stretch the
            // countdown: after 300 ms in it, about 700 ms remain. A callback slower than a second
            // gives a negative rest, which becomes 0.
            next += 1s;
            auto rest = next - std::chrono::steady_clock::now();
            activity_wait(is_over, run_.stop,
                          std::max(0ms, std::chrono::ceil<std::chrono::milliseconds>(rest)));
            test_stop();
        }
    }

    // ---- the order of a run ----

    void connect()
    {
        drx_req &drx = run_.drx;
        ask(DRX_START_FUNC);
        if (drx_scan_call_status(engine_, DRX_SCAN_STATUS_STARTED) != 0)
            throw run_ended();
        // The function refers to this runner, so it must be replaced before the runner is gone;
        // drx_scan_thread puts the old one back.
        if (has(DRX_SCAN_PROGRESS))
            drx.progress = [this](drx_req &) { drx_scan_call(engine_, DRX_PROGRESS_FUNC); };
        // The unary plus makes a function pointer of the lambda; must() cannot deduce the step's
        // types from the lambda itself.
        if (engine_.needs_info)
            must(+[](drx_scan_run &run) { return drx_info(run.drx); });
        // After a failure must() has thrown, so the flag stays set and the info is not taken for
        // read.
        engine_.needs_info = false;
        if (drx.info.virtual_rescan && !engine_.config.rescan_image.empty())
            must(+[](drx_scan_run &run) {
                const auto &config = run.engine.config;
                return drx_srv_chopt(run.drx,
                                     {{"imageFront", config.rescan_image}, {"pathJobTemp", config.tmp_dir}});
            });
        drx_scan_call_status(engine_, DRX_SCAN_STATUS_OPEN);
        // end_run closes on the same condition, so a session that belongs to the caller is neither
        // opened nor closed here.
        if (engine_.owns_session)
            must(+[](drx_scan_run &run) { return drx_open(run.drx); });
    }

    // One scan with all its images. Returns how many more it asks for.
    int scan()
    {
        while (has(DRX_SCAN_EVENTS)) {
            drx_events(run_.drx);
            if (run_.drx.external_scan_request)
                break;
            stop_wait(run_.stop, EVENT_PAUSE);
            test_stop();
        }
        // drx_scan_info_text clears this with the first info file, so just one image is marked as
        // the start of the scan.
        run_.starts_scan = true;
        run_.front_images = run_.back_images = 0;
        LogSpeed(SPEED_CYCLE_START, "scan");
        ask(DRX_SET_PAR);
        set_parameters();
        ask(DRX_SCAN_SEQ_START_FUNC);
        int more = 0;
        // Each turn takes one part of the sheet, and split_page() and take_image() tell from the
        // count which part it is. The parameters must be set before, since the split mode used
        // below comes from the scanner's settings.
        for (bool is_missing = false; engine_.split_count > 0;) {
            if (has(DRX_SCAN))
                must(drx_scan_scan);
            drx_scan_has_begun(engine_);
            if (run_.settings.split_mode == DRX_SPLIT_AUTO && !has_image()) {
                // One half may have been left out, not both.
                if (!std::exchange(is_missing, true)) {
                    // If the first of two halves is missing, the count goes from 2 to 1 and the
                    // other is tried. If that is missing too, the test below goes through must(),
                    // which reports it.
                    --engine_.split_count;
                    continue;
                }
                must(drx_scan_test_file, DRX_SCAN_KIND_IMAGE);
            }
            if (has(DRX_SCAN_CONTINUOUS)) {
                ++run_.continuous_counter;
                if (feeds_itself()) {
                    // No image is the normal end of feeding, so the loop is left without an error
                    // and no further scan is asked for.
                    if (!has_image())
                        break;
                    // Asking for one more scan keeps the loop in run() going until no image comes.
                    // With a scan_count of 2 or more, that count decides instead.
                    more += engine_.scan_count < 2;
                }
            }
            engine_.scan_time = int(time(nullptr));
            engine_.split_page = split_page();
            if (engine_.config.image_list.empty())
                take_sides();
            else
                take_images();
            --engine_.split_count;
        }
        has_all_ = true; // also when a half was left out
        ask(DRX_SCAN_SEQ_END_FUNC);
        has_all_ = engine_.has_sheet = false;
        return more;
    }

    void set_parameters()
    {
        const auto &config = engine_.config;
        if (config.scan_list.size() == 1) {
            drx_scan_call_status(engine_, DRX_SCAN_STATUS_READY);
            must(drx_scan_par_set, config.scan_list[0], true);
        } else if (!config.scan_list.empty()) {
            // The position is kept in the engine, not in this run. Starting at 0 with 3 entries,
            // the scans take 0, 1, 2, 0.
            size_t next = engine_.next_scan_par++ % config.scan_list.size();
            must(drx_scan_par_set, config.scan_list[next], true);
        }
        if (!config.list_list.empty())
            must(drx_scan_par_set_list);
        // Comes last, so that the settings read back include everything sent above; the rest of
        // the scan branches on them.
        must(drx_scan_check_par);
    }

    bool has_image()
    {
        // Just this one code means no image. Another failure counts as an image here, so that a
        // later step can meet it through must() and report it.
        return attempt(drx_scan_test_file, DRX_SCAN_KIND_IMAGE) != DRX_ERR_NO_IMAGE_AVAILABLE;
    }

    bool feeds_itself() const
    {
        return run_.settings.scan_mode == drx_scan_settings::CONTINUOUS ||
               run_.settings.scan_mode == drx_scan_settings::MULTIFRAME;
    }

    int split_page() const
    {
        if (run_.settings.split_mode != DRX_SPLIT_AUTO)
            return 0;
        // Pages are 1 and 2, so 3 minus the start page is the other one: a start page of 2 gives 2
        // for the first half and 1 for the second.
        bool is_first = engine_.split_count == 2;
        return is_first ? run_.settings.split_start_page : 3 - run_.settings.split_start_page;
    }

    // ---- the images of a scan ----

    void take_images()
    {
        turn_to(DRX_FRONT);
        const drx_scan_par &list = engine_.config.image_list;
        engine_.image_par_set = 1;
        for (const drx_scan_par_entry &each : list) {
            if (has(FILES))
                must(drx_scan_par_set, each, false);
            // Compared by address, so an earlier entry with the same content is not taken for the
            // last.
            take_image(false, &each == &list.back());
            ++engine_.image_par_set;
            if (&each != &list.back())
                wait(engine_.config.image_wait, DRX_BATCH_DELAY_FUNC);
        }
        turn_to(DRX_FRONT);
    }

    void take_sides()
    {
        const drx_scan_par &front = engine_.config.front_list, &back = engine_.config.back_list;
        // 0 stands for no list. Otherwise the passes count from 1, and the front and back of a
        // pass share the number.
        engine_.image_par_set = front.empty() ? 0 : 1;
        for (size_t pass = 0; pass < std::max<size_t>(front.size(), 1); ++pass) {
            if (pass > 0)
                wait(engine_.config.image_wait, DRX_BATCH_DELAY_FUNC);
            turn_to(DRX_FRONT);
            if (has(FILES) && !front.empty())
                must(drx_scan_par_set, front[pass], false);
            // Also true for an empty front list, which still makes one pass: 1 >= 0.
            const bool is_last = pass + 1 >= front.size();
            take_image(engine_.config.check_settings, is_last && !run_.settings.double_side);
            if (run_.settings.double_side) {
                turn_to(DRX_BACK);
                // The back list has its own position, kept from sheet to sheet: one front entry
                // and two back entries give the backs 0, 1, 0 on three sheets.
                if (has(FILES) && !back.empty())
                    must(drx_scan_par_set, back[run_.next_back_par++ % back.size()], false);
                take_image(engine_.config.check_settings, is_last);
            }
            turn_to(DRX_FRONT);
            ++engine_.image_par_set;
        }
    }

    void turn_to(int side)
    {
        engine_.side = side;
        if (run_.drx.side != side)
            drx_set_side_id(run_.drx, side);
    }

    // `is_last`: of this half of the sheet, or of all that it has.
    void take_image(bool checks_settings, bool is_last)
    {
        ask(DRX_SEQ_START_FUNC);
        fetch_files();
        // Set only after the files are fetched: an earlier stop gives the image up, a later one
        // still lets the info file and callbacks finish. The first of two halves has a split_count
        // of 2 and does not set it.
        has_all_ = is_last && engine_.split_count == 1;
        if (has(DRX_SCAN_INFO)) {
            must(drx_scan_write_info);
            drx_scan_call(engine_, DRX_INFO_FUNC);
            ask(DRX_AFTER_INFO_FUNC);
        }
        // Raised after the info file is written, so the first front image of a scan has a
        // scan_count_front of 0 there.
        ++(engine_.side == DRX_BACK ? run_.back_images : run_.front_images);
        ++engine_.image_number;
        ++engine_.image_count;
        if (checks_settings)
            must(drx_scan_check_settings);
        ask(DRX_SEQ_END_FUNC);
    }

    void fetch_files()
    {
        // With a PDF the image is fetched twice, as TIFF and at the end as PDF, so the format is
        // switched before the tests.
        if (run_.has_pdf())
            must(drx_scan_par_set_single, run_.settings.tiff_parameters());
        // Otherwise the info file would give the previous image's sizes for files that this mode
        // does not fetch.
        engine_.image = engine_.preview = engine_.thumbnail = engine_.special = drx_scan_file();
        if (has(DRX_SCAN_PREVIEW))
            must(drx_scan_test_file, DRX_SCAN_KIND_PREVIEW);
        if (has(DRX_SCAN_IMAGE))
            must(drx_scan_test_file, DRX_SCAN_KIND_IMAGE);
        if (has(DRX_SCAN_PREVIEW))
            must(drx_scan_fetch_file, DRX_SCAN_KIND_PREVIEW);
        if (has(DRX_SCAN_THUMBNAIL)) {
            must(drx_scan_test_file, DRX_SCAN_KIND_THUMBNAIL);
            must(drx_scan_fetch_file, DRX_SCAN_KIND_THUMBNAIL);
        }
        if (has(DRX_SCAN_IMAGE))
            must(drx_scan_fetch_file, DRX_SCAN_KIND_IMAGE);
        if (has(DRX_SCAN_IMAGE) && run_.has_pdf()) {
            must(drx_scan_par_set_single, "fileformat:pdf");
            must(drx_scan_fetch_file, DRX_SCAN_KIND_SPECIAL);
        }
    }
};

// The connection may be the caller's: it gets it back as it was, and not stopped.
void end_run(drx_scan_engine &engine)
{
    drx_scan_call_status(engine, DRX_SCAN_STATUS_END);
    drx_req &drx = *engine.drx;
    {
        std::lock_guard lock(engine.stopping);
        drx_set_stop(drx, engine.stop.stop_requested()); // then nobody waits for the end of the session
    }
    if (engine.owns_session)
        drx_briefly(drx, [&] { drx_close(drx); });
    // Held to the end, so that whoever takes this lock sees the cleared stop and the free engine
    // together.
    std::lock_guard lock(engine.stopping);
    drx_set_stop(drx, false); // a stop that came meanwhile
    engine.is_running = false;
    engine.busy = false;
    engine.busy.notify_all();
}
} // namespace

void drx_scan_thread(drx_scan_engine &engine)
{
    std::string modes;
    for (const name_id &each : MODES)
        if (engine.mode & unsigned(each.id))
            modes += std::string(" ") + each.name;
    LogPrint(LOG_TIME, "drx_scan_start: mode 0x%08x%s\n", engine.mode, modes.c_str());
    // Saved because connect() may put in a function that refers to the runner, which is destroyed
    // when the run() statement ends, also by an exception.
    auto progress = engine.drx->progress;
    try {
        runner(engine).run();
    } catch (const run_ended &) {
        // Only logged: fail() has already called the error function, and a callback or a stop that
        // ended the run directly calls for no report here.
        LogPrint(LOG_TIME, "drx_scan: ended, error %d\n", engine.error_code);
    } catch (const std::exception &fault) {
        LogPrint(LOG_TIME, "drx_scan: ERROR: %s\n", fault.what());
        engine.error_code = DRX_ERR_INTERNAL_ERROR;
        drx_scan_call(engine, DRX_ERROR_FUNC);
    }
    engine.drx->progress = progress;
    // Once the engine is free, its owner may change the table.
    drx_scan_callback stopped = engine.callbacks[DRX_STOP_FUNC];
    end_run(engine);
    drx_scan_call(engine, DRX_STOP_FUNC, stopped);
    drx_scan_over(engine);
}
