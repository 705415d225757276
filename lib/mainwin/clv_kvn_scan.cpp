/*
 * Carries a scan from the menu, a script or the scan tool to the engine, and its end back to the
 * window. A command becomes a scan_order; scan() checks it, asks for a place where needed, and has
 * request_of turn it into what the engine gets. While the engine runs, scanned_into holds the
 * store that takes the pages, and follow_engine shows the messages. Each scan that has begun must
 * pass through scan_ended, which frees the engine, drops the pause and keeps in mind whether a
 * sheet is missing. Rescan, pause and the settings prepared by scripts are state that steers the
 * running or the next scan.
 */
#include "mainwin/clv_kvn_members.h"

#include "commands/errand.h"
#include "config/global_prop.h"
#include "control-bars/clv_ctrl.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/disk_trouble.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/status_text.h"
#include "hotkeys/signal_hotkey_run.h"
#include "mainwin/finalize_line.h"
#include "parameters/drx_par_str.h"
#include "parameters/drx_par_update.h"
#include "platform/gui_call.h"
#include "scan-tool/clv_scan_tool.h"
#include "scan/scan_message.h"
#include "script/script_module.h"
#include "script/signal_command.h"
#include "script/signal_properties.h"
#include "script/signal_widgets.h"
#include "settings/clv_settings.h"
#include "settings/saved_settings.h"
#include "settings/settings_browser.h"
#include "users/modes.h"
#include "windows/kvn_debug.h"

namespace
{

// The commands that scan, and what sets each apart. What the message says comes on top.
struct scan_row {
    const char *signal;
    scan_order order;
};
// What a row leaves out keeps the default of scan_order, so the first one is a single scan in the
// image manager's own mode. The commands hold references to these rows, so the table must live as
// long as they do.
const scan_row SCANS[] = {
    {"signal-kvn-single-scan", {}},
    {"signal-kvn-batch-scan", {.is_batch = true}},
    {"signal-kvn-insert-scan", {.mode = PUT_INSERT}},
    {"signal-kvn-replace-scan", {.mode = PUT_REPLACE}},
    {"signal-kvn-single-scan-with-placeholder", {.place_holders = PLACE_HOLDERS_AFTER}},
    {"signal-kvn-batch-scan-with-placeholder", {.is_batch = true, .place_holders = PLACE_HOLDERS_AFTER}},
    {"signal-kvn-scan-into-first-placeholder", {.fills_place_holders = true}},
    {"signal-kvn-batch-scan-into-first-placeholder", {.is_batch = true, .fills_place_holders = true}},
};

// When they may be sent, of signals that only this window has.
void describe_signals()
{
    signal_properties own = script_signal_get_properties("signal-kvn-batch-scan-with-placeholder");
    script_signal_add_properties("signal-kvn-batch-scan-into-first-placeholder", &own);
    // The copy is used a second time, for the pause: it makes sense only during a scan, and the
    // flags of the batch scan must not come along.
    own.states = STATE_SCAN_ACTIVE;
    own.flags = 0;
    script_signal_add_properties("signal-kvn-scan-pause", &own);
}

scan_order order_of(const scan_row &row, const script_signal_call &call)
{
    scan_order order = row.order;
    std::string side;
    call.read({msg_request::yes("with_scantool", order.with_tool, true),
               msg_request::integer("count", order.count, order.count),
               msg_request::str("placeholder", side, "after")});
    // A message can move place holders in front of the page, but not ask for them: on a row
    // without any, "placeholder" has no effect.
    if (order.place_holders && clv_str_same(side, "before"))
        order.place_holders = PLACE_HOLDERS_BEFORE;
    return order;
}

} // namespace

// ---- what the engine says ----

void clv_kvn::follow_engine()
{
    scan_message_follow(*engine, [this](const scan_message &message) {
        // The end of a scan does not wait for the pause, while other messages are held here until
        // the pause is 0 or a stop is requested. That is how a pause holds up the engine.
        if (message.scan == scan_message::ENDS) {
            signal_hotkey_set_stop();
            if (scan_to_job_trouble(*scanned_into, SCAN_TO_JOB_DONE) != SCAN_TO_JOB_DONE)
                return; // tell_end knows why no file could be written
        } else
            activity_wait([this] { return pause == 0; }, message.stop);
        const std::string text = message.flags & CLV_STATUS_WORK ? progress.text() : message.text;
        clv_status_put(status, text.c_str(), message.flags, message.stop);
    });
    // Makes one callback for each kind of delay: code picks the text, and the engine's status_code
    // at that moment is filled into it.
    const auto countdown = [this](unsigned code) {
        return [this, code](drx_scan_engine &now) {
            const std::string text = clv_strdup_printf(status_get_str(code).text.c_str(), now.status_code);
            clv_status_put(status, text.c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_WORK);
            return 0;
        };
    };
    // The stop command can be used just between the engine's before-scan and after-scan calls. It
    // is switched off at the end of this method, since neither call has come by then.
    const auto can_stop = [](bool on) {
        return [on](drx_scan_engine &) {
            kvn_script_signal_set_sensitive(nullptr, "signal-kvn-scan-stop", on);
            return 0;
        };
    };
    drx_scan_set_callback(*engine, DRX_BATCH_DELAY_FUNC, countdown(20021));
    drx_scan_set_callback(*engine, DRX_BATCH_START_DELAY_FUNC, countdown(20029));
    drx_scan_set_callback(*engine, DRX_SCAN_BEFORE_SCAN, can_stop(true));
    drx_scan_set_callback(*engine, DRX_SCAN_AFTER_SCAN, can_stop(false));
    drx_scan_set_callback(*engine, DRX_SET_PAR,
                          [this](drx_scan_engine &) { return progress.next_sheet(), 0; });
    drx_scan_set_callback(*engine, DRX_DEBUG_FUNC, [](drx_scan_engine &now) {
        std::string lines;
        for (const std::string &line : now.differences)
            lines += line + "\n";
        LogPrint(LOG_TIME, "scan: %s", lines.c_str());
        kvn_debug_printf_msg("%s", lines.c_str());
        return 0;
    });
    kvn_script_signal_set_sensitive(nullptr, "signal-kvn-scan-stop", false);
}

// ---- a scan ----

scan_request clv_kvn::request_of(const scan_order &order, const img_place &where)
{
    // Whatever part the settings ask for, the scan tool has shown the whole document.
    std::string changes = "image_x:0+image_y:0+image_w:0+image_h:0";
    const std::string now = clv_settings_get_par_str(settings);
    // The changes are applied on top of the user's settings, for this request alone. With
    // "duplex:on+splitting:auto" they end in "+duplex:off+splitting:off", so that one sheet does
    // not bring more pages than the place holder it is meant for.
    if (order.fills_place_holders) { // one page for each, which may be half a sheet
        changes += "+duplex:off";
        if (drx_par_str_get_par(now.c_str(), "splitting") == "auto")
            changes += "+splitting:off";
    }
    // Of a scanner that feeds itself, a scan takes the whole stack: a batch would ask for sheets behind the
    // last.
    const std::string feeds = drx_par_str_get_par(now.c_str(), "scanmode").value_or("");
    // A batch without a count from a "continuous" scanner becomes one scan with
    // DRX_SCAN_CONTINUOUS and count 0. With a count of 5 it stays a batch of 5, even on such a
    // scanner, because the number has to be kept.
    const bool is_stack =
                   order.count == scan_order::UNCOUNTED && (feeds == "continuous" || feeds == "multiframe"),
               is_batch = order.is_batch && !is_stack;
    // The lists that scripts prepared are moved out, so they serve one request and the next starts
    // with empty ones. This has to come after the refusals in scan(), or a refused scan would use
    // them up. Without the DRX_SCAN bit no new sheet is asked for: the last one is sent again, for
    // a rescan or for the scan tool.
    scan_request request = {
        .settings = drx_par_str_change_settings(now.c_str(), changes.c_str()),
        .turns = std::exchange(prepared.turns, {}),
        .for_scans = std::exchange(prepared.for_scans, {}),
        .regions = std::exchange(prepared.regions, {}),
        .mode = (is_rescan || order.is_of_last_scan ? 0u : unsigned{DRX_SCAN}) | DRX_SCAN_IMAGE |
                DRX_SCAN_PREVIEW | DRX_SCAN_INFO | DRX_SCAN_KVN | DRX_SCAN_CHECK_PREVIEW |
                DRX_SCAN_CHECK_IMAGE | (is_batch ? 0u : unsigned{DRX_SCAN_CONTINUOUS}),
        .count = is_batch ? order.count : 0,
        .directory = gen_path({job->capture, "tmp"}),
        .prefix = "kvn-",
        .application = "Korvane",
        .user = modes_get_user(),
        .is_unattended = is_unattended(),
        .job = job->capture,
    };
    if (const std::string next = clv_img_mng_get_next_user_name(img_mng, where); !next.empty())
        request.info.emplace_back("user_name", next);
    // The tool's regions come after the prepared ones have been moved in, so the request can hold
    // both. An order with with_tool off leaves the tool out even when it is open.
    if (order.with_tool && scan_tool.tool())
        clv_scan_tool_add_regions(scan_tool.tool(), request);
    return request;
}

// Gives 0 once the engine has started, 1 when the scan is refused, and SIGNAL_GIVEN_UP when the
// user drops the question about the place. All checks and questions come before anything is
// changed for the scan, so a refusal up to there leaves the delays, the prepared settings and the
// progress as they were.
int clv_kvn::scan(const scan_order &order)
{
    // An order of the last scan comes from the scan tool's save function, so the tool is there to
    // show the text.
    const auto refuse = [&](const char *text) { // where the user has asked
        order.is_of_last_scan ? clv_scan_tool_tell(scan_tool.tool(), text) : tell_info(text);
    };
    if (activities() & ACTIVE_SCAN) { // no pop-up: a pedal is soon pressed twice
        progress.refuse_another();
        return tell(scan_refused_text(), CLV_STATUS_DISPLAY | CLV_STATUS_INFO), 1;
    }
    if (quick_scan.top() && !order.is_of_last_scan) { // who scans here would wonder why nothing comes
        quick_scan.present(
            lang_get_string("kvn", "Quick scan has the scanner. Close it to scan into the job."));
        return 1;
    }
    const auto store = clv_img_mng_get_store(img_mng);
    // This also rules out a missing store, which the lines below use without a further test.
    if (const char *const why = why_no_scan())
        return refuse(why), 1;
    if (store->is_away())
        return refuse(disk_trouble(job->capture).c_str()), 1;
    // The search starts at the first slot, wherever the user is in the job, so one free place
    // holder anywhere is enough.
    if (order.fills_place_holders && !img_search(*store, SEARCH_PLACE_HOLDER, 0))
        return refuse(order.is_batch ? lang_get_string("img_mng", "No more placeholder present")
                                     : lang_get_string("img_mng", "No placeholder present")),
               1;
    if (order.with_tool && scan_tool.tool())
        if (const std::string why = clv_scan_tool_get_refusal(scan_tool.tool()); !why.empty())
            return refuse(why.c_str()), 1;

    clv_img_mng_expect_page(img_mng);
    if (is_gone(self) || clv_img_mng_get_store(img_mng) != store) // he was asked about the page on show
        return 1;
    // A mode of 0 in the order leaves the choice to the image manager, so a plain single scan can
    // turn out to be an insert and then asks for its place as well.
    img_place where = clv_img_mng_get_place(img_mng, order.mode);
    if (where.mode == PUT_INSERT && !order.fills_place_holders) {
        if (!clv_img_mng_ask_place(img_mng, where))
            return SIGNAL_GIVEN_UP;
        // Other work can begin while the question about the place is open, so the activities are
        // checked here, before the scanner starts.
        if (const std::string why = activity_refusal(ACTIVE_HOTKEY | ACTIVE_LUA); !why.empty())
            return refuse(why.c_str()), 1;
    }

    save_settings();
    const scan_request request = request_of(order, where);
    // The number of sheets is given just for a batch with a real count: 5 gives 5, while
    // UNCOUNTED, 10000, gives 0 for unknown.
    progress.begin({.sheets = order.is_batch && order.count < scan_order().count ? order.count : 0,
                    .place = order.fills_place_holders
                                 ? lang_get_string("scan_status", "Into the placeholders")
                                 : scan_place_text(*store, where, order.is_batch),
                    .broke_off = broke_off_at});
    // A delay for the next scan is used once and cleared. With 3 set and 10 in the job, this scan
    // waits 3 seconds and the following one 10. As 0 stands for not set, it cannot switch the
    // job's delay off.
    const auto next = [](int &once, int otherwise) {
        const int seconds = std::exchange(once, 0);
        return seconds ? seconds : otherwise;
    };
    // Each kind of scan uses up just its own one-time delays: a single scan leaves those for a
    // batch waiting, and a batch leaves the one for an image.
    if (order.is_batch) {
        drx_scan_set_batch_wait(*engine, next(delays.batch, job->delays.batch));
        drx_scan_set_batch_start_wait(*engine, next(delays.batch_start, job->delays.batch_start));
        drx_scan_set_image_wait(*engine, job->delays.image);
    } else {
        drx_scan_set_batch_wait(*engine, job->delays.batch); // a scanner may feed itself
        drx_scan_set_image_wait(*engine, next(delays.image, job->delays.image));
    }
    const auto names = clv_img_mng_get_names(img_mng);
    // This must be set before the engine starts, as follow_engine and the end of the scan both
    // read it without a test.
    scanned_into = store;
    scan_to_job_follow(*engine, {.store = store,
                                 .place = where,
                                 .fills_place_holders = order.fills_place_holders,
                                 .place_holders = order.place_holders,
                                 .max_pages = names ? names->max_images() : 0,
                                 .ended = [this](const scan_to_job_result &result) {
                                     gui_call([&, this] { // after this the window may be gone
                                         // The scan tool is told first, because scan_ended empties
                                         // scanned_into, from which the number of pages is taken.
                                         if (scan_tool.tool())
                                             clv_scan_tool_set_taken(scan_tool.tool(), result.pages,
                                                                     file_list_used(*scanned_into->list));
                                         scan_ended(result);
                                     });
                                 }});
    // The window is put into its scanning state before the engine runs, so that an early end finds
    // something to undo.
    scan_begins();
    const int result = scan_start(*engine, request);
    if (result == DRX_SCAN_OK)
        return 0;
    // A start that fails goes through the same end as a scan, which lets go of the engine and the
    // store and stops the animation. The reason is told afterwards, as scan_ended writes its own
    // text into the status line.
    scan_ended({});
    const scan_message message = scan_message_refused(result);
    tell(message.text.c_str(), message.flags);
    return 1;
}

// The first reason that applies is given. Connecting is tested before the mode, so that the user
// is told to wait and not that there is no scanner.
const char *clv_kvn::why_no_scan() const
{
    return !job || !clv_img_mng_get_store(img_mng) ? lang_get_string("prune_sel_job", "Please load a job")
           : is_connecting         ? lang_get_string("kvn", "The scanner is not connected yet.")
           : mode != KVN_MODE_SCAN ? lang_get_string("kvn", "There is no scanner to scan with.")
                                   : nullptr;
}

void clv_kvn::tell_next() const
{
    const auto store = clv_img_mng_get_store(img_mng);
    std::string next =
        mode == KVN_MODE_SCAN && store ? scan_next_text(*store, clv_img_mng_get_place(img_mng)) : "";
    // Settings taken over from elsewhere are mentioned only when there is nothing more pressing to
    // say and the job has no images yet.
    if (next.empty() && !clv_img_mng_images_avail(img_mng))
        next = taken_over.text();
    if (is_rescan) // who has forgotten it would miss the sheets that follow
        next =
            lang_get_string("scan_status", "The next scan brings the last one again, with these settings") +
            (next.empty() ? "" : "  ·  " + next);
    // An empty text is passed on, too, so that a hint which no longer holds goes away in both
    // places.
    clv_status_set_next(status, next);
    clv_img_mng_tell_next(img_mng, next);
}

void clv_kvn::scan_begins()
{
    // A stop of the scan before must not count for this one, or scan_ended would send
    // "record-catch" without a reason.
    is_stopped = false;
    if (const auto par = script_module_get_drx_par(SLOT_MAIN))
        taken_settings::scans(*par);
    finalize_line_go_on(finalized);
    tell(nullptr, CLV_STATUS_ANIMATE_ON);
    kvn_debug_printf_msg("Start Scan\n");
}

void clv_kvn::scan_ended(const scan_to_job_result &result)
{
    // What broke off before is still missing when no sheet has come since.
    const bool is_missing = broke_off_at && result.end == SCAN_TO_JOB_DONE && result.pages == 0;
    // If a scan broke off and the next one ends well but with 0 pages, it counts as broken off
    // again and the reminder stays. With 1 page it is done and the reminder goes.
    const scan_to_job_end end = is_missing ? SCAN_TO_JOB_BROKEN_OFF : result.end;
    // The token is read before drx_scan_over, because after that a new scan may already be using
    // the engine.
    const bool was_stopped = drx_scan_stop_token(*engine).stop_requested();
    // A scan that ends without trouble but brings no page counts as failed here, so a hotkey does
    // not go on with steps that expect one.
    if (end != SCAN_TO_JOB_DONE || result.pages == 0) {
        activity_scan_failed();
        signal_hotkey_set_stop();
    }
    drx_scan_over(*engine); // the next one may start as soon as somebody sees that this one is over
    if (is_gone(self))
        return;
    // The time is what tells whether a sheet is missing. broke_off_in is written at every end, so
    // it has a meaning only while broke_off_at is not 0.
    broke_off_at = end == SCAN_TO_JOB_BROKEN_OFF ? g_get_monotonic_time() : 0;
    broke_off_in = job ? job->capture : "";
    // The window lets go of the store, while this copy keeps its list alive for the page number
    // below.
    const auto store = std::exchange(scanned_into, nullptr);
    // A pause that outlived its scan would hold up the first message of the next one.
    set_pause(0);
    tell(nullptr, CLV_STATUS_ANIMATE_OFF);
    // The slot of the last page is turned into its position in the job, which the text shows. It
    // is 0, and the usual ready text comes, when nobody stopped the scan, it ended in trouble or
    // no page arrived.
    const int last = was_stopped && end == SCAN_TO_JOB_DONE && result.pages > 0
                         ? file_list_position(*store->list, result.last_slot)
                         : 0;
    if (last) // whoever goes on compares it with the sheet in his hand
        tell(clv_strdup_printf(
                 lang_get_string_fmt("scan_status", "Stopped. The last sheet is in the job: page %d"), last)
                 .c_str(),
             CLV_STATUS_DISPLAY | CLV_STATUS_IDLE);
    else
        tell_ready();
    clv_img_mng_remind(img_mng);
    if (is_stopped) // a recording goes on behind its scan when that is stopped again
        kvn_script_signal_send("signal-cmd", "record-catch");
    kvn_debug_printf_msg("Stop Scan\n");
    // The message is posted and not shown here, so this method returns to the engine first. When
    // the job was deleted elsewhere, it is ended before the user is told. If the window goes in
    // the meantime, nothing happens.
    if (end != SCAN_TO_JOB_DONE) // its answer must not keep the engine
        gui_post(unless_gone(self, [this, end] {
            if (end == SCAN_TO_JOB_GIVEN_UP)
                end_job();
            tell_end(status, end);
        }));
}

void clv_kvn::show_activity()
{
    const unsigned now = activities();
    // An open quick scan locks the settings here even when it is idle, since it has the scanner.
    // The control bars follow the main window's scan alone.
    gtk_widget_set_sensitive(settings, !quick_scan.top() && !(now & ACTIVE_ANY_SCAN));
    clv_ctrl_set_scan_active(control_bars, now & ACTIVE_SCAN);
}

// The job stays open: it goes on as soon as the disk takes pages again.
std::string clv_kvn::refusal_of_page() const
{
    // An empty answer means that no trouble with the disk was found. Then the general text is
    // used, which asks the user to look at it.
    const std::string why = job ? disk_trouble(job->capture) : "";
    return scan_message_not_stored(
        why.empty() ? lang_get_string("kvn", "The page cannot be stored in the job. Is the disk full?")
                    : why);
}

// Shows the end in the status window it is given, which can be the main window's or the quick
// scan's. Callers filter out SCAN_TO_JOB_DONE first: here it would fall into the last branch and
// be told as a page that could not be stored.
void clv_kvn::tell_end(GtkWidget *where, scan_to_job_end end) const
{
    if (is_gone(self))
        return;
    // The number is used twice, as the key of the text and as the value that is filled into it.
    if (end == SCAN_TO_JOB_FULL)
        clv_status_put(where, clv_strdup_printf(status_get_str(10017).text.c_str(), 10017).c_str(),
                       CLV_STATUS_TELL_INFO);
    else if (end == SCAN_TO_JOB_GIVEN_UP)
        clv_status_put(where,
                       lang_get_string("kvn",
                                       "Another program has finalized and deleted this job. Its last sheet "
                                       "was not taken: scan it again into another job."),
                       CLV_STATUS_TELL_ERROR);
    else if (end == SCAN_TO_JOB_BROKEN_OFF)
        clv_status_put(where, scan_broken_off_text(), CLV_STATUS_DISPLAY | CLV_STATUS_INFO);
    else
        clv_status_put(where, refusal_of_page().c_str(), CLV_STATUS_TELL_ERROR);
}

// ---- the scan tool ----

int clv_kvn::open_scan_tool()
{
    if (const char *const why = why_no_scan())
        return tell_info(why), 1;
    // The tool gets its hotkeys from the open job's own files. Its save function runs through
    // scan() like the commands do, but with an order that sends the last scan again and may pass
    // while quick scan is open.
    scan_tool.open([this](GtkWidget *tool) {
        clv_scan_tool_set_hotkey_file(tool, gen_path({job->files, "tool-hotkeys"}));
        clv_scan_tool_set_save_func(tool, [this] { return scan({.is_of_last_scan = true}); });
        show_scan_tool_scanner();
        use_settings_files(clv_scan_tool_get_settings(tool));
    });
    return 0;
}

void clv_kvn::show_scan_tool_scanner()
{
    // The address is taken from the engine's own connection, so the engine must exist by now, even
    // when no tool is open.
    const drx_host &scanner = drx_get_host(*engine->drx);
    if (scan_tool.tool())
        clv_scan_tool_set_host(scan_tool.tool(), scanner.address.c_str(), scanner.proxy.c_str());
}

// ---- what steers scans ----

// A rescan takes the last page from the scanner once more, as the settings now ask.
void clv_kvn::set_rescan(bool on)
{
    is_rescan = on;
    kvn_script_signal_update(nullptr, "signal-kvn-toggle-rescan", UPDATE_OFF, on ? "1" : "0");
    // A batch makes no sense when one page comes again, so its command is off during a rescan. The
    // test mode keeps it on, and the scan commands make the same exception.
    kvn_script_signal_set_sensitive(nullptr, "signal-kvn-batch-scan", !on || global_prop.korva_test);
    if (const auto par = clv_settings_get(settings)) {
        // Other parameters count for an image that is sent again than for a new scan. They are
        // checked anew after the switch, and the refresh then brings the result into the widgets.
        par->active_mode = on ? DRX_PAR_IMAGE : DRX_PAR_SCAN;
        drx_par_do_update(*par, DRX_PAR_CHECK_ALL, 8);
        clv_settings_refresh(settings);
    }
    tell_next();
}

void clv_kvn::set_pause(int on)
{
    // Setting this to 0 lets go of the engine's messages that wait in follow_engine.
    pause = on;
    kvn_script_signal_update(nullptr, "signal-kvn-scan-pause", UPDATE_OFF, on ? "1" : "0");
}

int clv_kvn::keep_settings(const script_signal_call &call, bool saves)
{
    std::string command, name;
    call.read({msg_request::str("cmd", command), msg_request::str("name", name, "default")});
    const std::string capture = script_module_get_job_capture_path();
    const bool asks = clv_str_same(command, "__BROWSER__") || name == "__ASK__";
    // The name of the scanner's host serves as the name, so each scanner can have settings of its
    // own. Without a host it is "default", the same as when the message has no name.
    if (clv_str_same(command, "__CURRENT_SCANNER__") || name == "__CURRENT_SCANNER__")
        name = host.empty() ? "default" : host;
    if (saves) {
        const std::string now = clv_settings_get_par_str_ext(settings, DRX_PAR_FLAG_STANDARD);
        // Without this, an empty set would replace the settings kept under that name.
        if (now.empty())
            return 1;
        return asks ? settings_misc_save_settings_browse(self, capture.c_str(), now.c_str(), SETTINGS_OF_MAIN)
                    : settings_misc_save_settings(capture.c_str(), name.c_str(), now.c_str(),
                                                  SETTINGS_OF_MAIN);
    }
    const auto kept = asks ? settings_misc_load_settings_browse(self, capture.c_str(), SETTINGS_OF_MAIN)
                           : settings_misc_load_settings(capture.c_str(), name.c_str(), SETTINGS_OF_MAIN);
    // A name that is not found is an error for the script that sent it. A browser that gives
    // nothing back just ends with 1 and no message.
    if (!kept && !asks)
        return signal_fails("no settings are kept under that name");
    return kept ? clv_settings_merge_par_str(settings, kept->c_str(), "restore-settings") : 1;
}

std::vector<signal_command> clv_kvn::scan_commands()
{
    using call = const script_signal_call &;
    // Takes a pointer to one of the lists in scan_request, so that the three commands share this
    // code. Settings pile up in the order of the signals, until request_of takes them for the next
    // scan.
    const auto prepare = [this](std::vector<std::string> scan_request::*list) {
        return [this, list](call now) {
            if (!now.message)
                return signal_fails("its message has settings: dpi:300+duplex:on"),
                       int{DRX_SCAN_BAD_ARGUMENT};
            // The running scan has taken its lists already, so what came now would turn up
            // unexpectedly in a later one.
            if (activities() & ACTIVE_SCAN)
                return signal_fails("a scan runs: settings are for the next one"), int{DRX_SCAN_RUNNING};
            (prepared.*list).emplace_back(now.message);
            return int{DRX_SCAN_OK};
        };
    };
    describe_signals();
    std::vector<signal_command> all = {
        {"signal-kvn-scantool", [this] { return open_scan_tool(); }},
        {"signal-kvn-scan-pause", BESIDE_ANYTHING,
         [this](call now) {
             // Without a message the pause stays as it is and is just shown again. Text that is no
             // number counts as 0 and so ends the pause.
             if (now.message)
                 set_pause(atoi(now.message));
             if (!pause && !(activities() & ACTIVE_SCAN))
                 return tell_ready();
             tell(pause ? lang_get_string("scan_status", "Pause scan") : "",
                  CLV_STATUS_DISPLAY | CLV_STATUS_INFO);
         }},
        {"signal-kvn-scan-stop", BESIDE_ANYTHING,
         [this] {
             // The hotkey is stopped as well, or its next step could start a new scan. is_stopped
             // has to be set before the engine is told, as scan_ended reads it.
             signal_hotkey_set_stop();
             is_stopped = true;
             drx_scan_soft_stop(*engine);
         }},
        {"signal-kvn-toggle-rescan",
         [this](call now) { set_rescan(script_signal_check_on_off(now.message)); }},
        {"signal-kvn-quickscan", [this] { return open_quick_scan(); }},
        {"signal-kvn-set-rescan-image",
         [this](call now) { return drx_scan_set_rescan_image(*engine, now.message); }},
        {"signal-drx-scan-add-par-scan", BESIDE_ANYTHING, prepare(&scan_request::turns)},
        {"signal-drx-scan-add-par-list", BESIDE_ANYTHING, prepare(&scan_request::for_scans)},
        {"signal-drx-scan-add-par-image", BESIDE_ANYTHING, prepare(&scan_request::regions)},
        {"signal-save-settings", [this](call now) { return keep_settings(now, true); }},
        {"signal-restore-settings", [this](call now) { return keep_settings(now, false); }},
    };
    // Each command keeps a reference to its row and reads it anew when it is sent, so what one
    // message changes in the order does not reach the next.
    for (const scan_row &row : SCANS)
        all.push_back({row.signal, ACTIVE_SCAN, [this, &row](call now) {
                           // The window can be closed during this wait, so nothing of it may be
                           // used before the check that follows.
                           signal_wait_for_turn(now.own); // for a scan that was just stopped
                           if (is_gone(self))
                               return 1;
                           scan_order order = order_of(row, now);
                           // This comes after the message has been read, so a message cannot bring
                           // the batch back. The rest of the order stays: a batch into place
                           // holders becomes one page into the first of them.
                           if (is_rescan && !global_prop.korva_test)
                               order.is_batch = false; // the last page comes again, once
                           return scan(order);
                       }});
    return all;
}
