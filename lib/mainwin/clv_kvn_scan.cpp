#include "mainwin/clv_kvn_members.h"

#include "config/global_prop.h"
#include "config/misc_check_scan_hotkey_active.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/status_text.h"
#include "hotkeys/signal_hotkey_run.h"
#include "platform/gui_call.h"
#include "scan/scan_message.h"
#include "scanner/drx_par_str.h"
#include "scanner/drx_par_update.h"
#include "script/script_module.h"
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

scan_order order_of(const scan_row &row, const script_signal_call &call)
{
    scan_order order = row.order;
    std::string side;
    call.read({msg_request::yes("with_scantool", order.with_tool, true),
               msg_request::integer("count", order.count, order.count),
               msg_request::str("placeholder", side, "after")});
    if (order.place_holders && clv_str_same(side, "before"))
        order.place_holders = PLACE_HOLDERS_BEFORE;
    return order;
}

} // namespace

// ---- what the engine says ----

void clv_kvn::follow_engine()
{
    scan_message_follow(*engine, [this](const scan_message &message) {
        activity_wait([this] { return pause == 0; }, message.stop);
        if (message.scan == scan_message::ENDS)
            signal_hotkey_set_stop();
        clv_status_put(status, message.text.c_str(), message.flags, message.stop);
    });
    const auto countdown = [this](unsigned code) {
        return [this, code](drx_scan_engine &now) {
            const std::string text = clv_strdup_printf(status_get_str(code).text.c_str(), now.status_code);
            clv_status_put(status, text.c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_INFO);
            return 0;
        };
    };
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
    drx_scan_set_callback(*engine, DRX_DEBUG_FUNC, [](drx_scan_engine &now) {
        for (const std::string &line : now.differences)
            LogPrint(LOG_TIME, "scan: %s\n", line.c_str());
        return 0;
    });
    kvn_script_signal_set_sensitive(nullptr, "signal-kvn-scan-stop", false);
}

// ---- a scan ----

scan_request clv_kvn::request_of(const scan_order &order, int put_mode)
{
    // The scan tool draws regions; the whole page is scanned here.
    std::string changes = "image_x:0+image_y:0+image_w:0+image_h:0";
    if (order.fills_place_holders) // one page for each
        changes += "+duplex:off+splitting:off";
    scan_request request = {
        .settings = drx_par_str_change_settings(clv_settings_get_par_str(settings).c_str(), changes.c_str()),
        .mode = (is_rescan ? 0u : unsigned{DRX_SCAN}) | DRX_SCAN_IMAGE | DRX_SCAN_PREVIEW | DRX_SCAN_INFO |
                DRX_SCAN_KVN | DRX_SCAN_CHECK_PREVIEW | DRX_SCAN_CHECK_IMAGE |
                (order.is_batch ? 0u : unsigned{DRX_SCAN_CONTINUOUS}),
        .count = order.is_batch ? order.count : 0,
        .directory = gen_path({job->capture, "tmp"}),
        .prefix = "kvn-",
        .application = "Korvane",
        .user = modes_get_user(),
        .activity = ACTIVE_SCAN,
    };
    if (const std::string next = clv_img_mng_get_next_user_name(img_mng, put_mode); !next.empty())
        request.info.emplace_back("user_name", next);
    return request;
}

int clv_kvn::scan(const scan_order &order, const script_signal_call &call)
{
    const std::string why = misc_check_scan_hotkey_active(false, static_cast<unsigned>(call.origin));
    if (!why.empty())
        return tell_info(why.c_str()), 0;
    if (is_scanning) {
        LogPrint(LOG_TIME, "scan: one runs already\n");
        return 1;
    }
    if (quick_scan_top) // scans are for that window
        return gtk_window_present(GTK_WINDOW(quick_scan_top)), 1;
    const auto store = clv_img_mng_get_store(img_mng);
    if (!job || mode != KVN_MODE_SCAN || !store)
        return tell_info(lang_get_string("kvn", "There is no scanner to scan with.")), 1;
    if (clv_img_mng_busy(img_mng)) // other pages arrive
        return tell_info(lang_get_string("img_mng", "Image manager busy")), 1;
    if (order.fills_place_holders && !img_search(*store, SEARCH_PLACE_HOLDER, 0))
        return tell_info(lang_get_string("img_mng", "No placeholder present")), 1;

    save_settings();
    const int put_mode = order.mode ? order.mode : clv_img_mng_get_mode(img_mng);
    const scan_request request = request_of(order, put_mode);
    const auto next = [](int &once, int otherwise) {
        const int seconds = std::exchange(once, 0);
        return seconds ? seconds : otherwise;
    };
    if (order.is_batch) {
        drx_scan_set_batch_wait(*engine, next(batch_delay, job->batch_delay));
        drx_scan_set_batch_start_wait(*engine, next(batch_start_delay, job->batch_start_delay));
    } else {
        drx_scan_set_image_wait(*engine, next(image_delay, job->image_delay));
    }
    const auto names = clv_img_mng_get_names(img_mng);
    scan_to_job_follow(*engine, {.store = store,
                                 .mode = put_mode,
                                 .slot = clv_img_mng_get_list_pos(img_mng),
                                 .fills_place_holders = order.fills_place_holders,
                                 .place_holders = order.place_holders,
                                 .max_pages = names ? names->max_images() : 0,
                                 .ended = [this](scan_to_job_end end) { // after this the window may be gone
                                     gui_call([this, end] { scan_ended(end); });
                                 }});
    hear_scanner(false); // it serves one at a time
    scan_begins();
    const int result = scan_start(*engine, request);
    if (result == DRX_SCAN_OK)
        return 0;
    scan_ended(SCAN_TO_JOB_DONE);
    const scan_message message = scan_message_refused(result);
    tell(message.text.c_str(), message.flags);
    return 1;
}

void clv_kvn::scan_begins()
{
    is_scanning = true;
    clv_img_mng_set_lock(img_mng, true); // nobody changes the job between two of its pages
    gtk_widget_set_sensitive(settings, FALSE);
    kvn_script_change_state_by_id(nullptr, STATE_SCAN_ACTIVE);
    tell(nullptr, CLV_STATUS_ANIMATE_ON);
}

void clv_kvn::scan_ended(scan_to_job_end end)
{
    is_scanning = false; // the next one may start as soon as somebody sees that this one is over
    pause = 0;
    if (is_gone)
        return;
    clv_img_mng_set_lock(img_mng, false);
    gtk_widget_set_sensitive(settings, TRUE);
    tell(nullptr, CLV_STATUS_ANIMATE_OFF);
    tell_ready();
    kvn_script_change_state(nullptr, script_signal_get_default_state());
    if (job)
        hear_scanner(true);
    if (end != SCAN_TO_JOB_DONE) // its answer must not keep the engine
        gui_post([this, held = hold_widget(self), end] { tell_end(status, end); });
}

void clv_kvn::tell_end(GtkWidget *where, scan_to_job_end end) const
{
    if (is_gone)
        return;
    if (end == SCAN_TO_JOB_FULL)
        clv_status_put(where, clv_strdup_printf(status_get_str(10017).text.c_str(), 10017).c_str(),
                       CLV_STATUS_DISPLAY | CLV_STATUS_POPUP_OK | CLV_STATUS_INFO);
    else
        clv_status_put(where,
                       lang_get_string("kvn", "The page cannot be stored in the job. Is the disk full?"),
                       CLV_STATUS_DISPLAY | CLV_STATUS_POPUP_OK | CLV_STATUS_ERROR);
}

// ---- what steers scans ----

// A rescan takes the last page from the scanner once more, as the settings now ask.
void clv_kvn::set_rescan(bool on)
{
    is_rescan = on;
    kvn_script_signal_update(nullptr, "signal-kvn-toggle-rescan", UPDATE_OFF, on ? "1" : "0");
    kvn_script_signal_set_sensitive(nullptr, "signal-kvn-batch-scan", !on);
    if (const auto par = clv_settings_get(settings)) {
        par->active_mode = on ? DRX_PAR_IMAGE : DRX_PAR_SCAN;
        drx_par_do_update(*par, DRX_PAR_CHECK_ALL, 8);
        clv_settings_refresh(settings);
    }
}

int clv_kvn::keep_settings(const script_signal_call &call, bool saves)
{
    std::string command, name;
    call.read({msg_request::str("cmd", command), msg_request::str("name", name, "default")});
    const std::string capture = script_module_get_job_capture_path();
    const bool asks = clv_str_same(command, "__BROWSER__") || name == "__ASK__";
    if (clv_str_same(command, "__CURRENT_SCANNER__") || name == "__CURRENT_SCANNER__")
        name = host.empty() ? "default" : host;
    if (saves) {
        const std::string now = clv_settings_get_par_str(settings);
        if (now.empty())
            return 0;
        return asks ? settings_misc_save_settings_browse(self, capture.c_str(), now.c_str(), SETTINGS_OF_MAIN)
                    : settings_misc_save_settings(capture.c_str(), name.c_str(), now.c_str(),
                                                  SETTINGS_OF_MAIN);
    }
    const auto kept = asks ? settings_misc_load_settings_browse(self, capture.c_str(), SETTINGS_OF_MAIN)
                           : settings_misc_load_settings(capture.c_str(), name.c_str(), SETTINGS_OF_MAIN);
    return kept ? clv_settings_merge_par_str(settings, kept->c_str()) : 0;
}

std::vector<signal_command> clv_kvn::scan_commands()
{
    using call = const script_signal_call &;
    const auto engine_text = [this](int (*set)(drx_scan_engine & engine, const char *text)) {
        return [this, set](call now) { return set(*engine, now.message); };
    };
    std::vector<signal_command> all = {
        {"signal-kvn-scan-pause",
         [this](call now) {
             pause = now.message ? atoi(now.message) : 0;
             tell(pause ? lang_get_string("scan_status", "Pause scan") : "",
                  CLV_STATUS_DISPLAY | CLV_STATUS_INFO);
         }},
        {"signal-kvn-scan-stop", [this] { drx_scan_soft_stop(*engine); }},
        {"signal-kvn-toggle-rescan",
         [this](call now) { set_rescan(script_signal_check_on_off(now.message)); }},
        {"signal-kvn-quickscan", when_free(true), [this] { return open_quick_scan(); }},
        {"signal-kvn-set-rescan-image", engine_text(drx_scan_set_rescan_image)},
        {"signal-drx-scan-reset", [this] { return drx_scan_reset(*engine); }},
        {"signal-drx-scan-add-par-scan", engine_text(drx_scan_add_par_scan)},
        {"signal-drx-scan-add-par-list", engine_text(drx_scan_add_par_list)},
        {"signal-drx-scan-add-par-image", engine_text(drx_scan_add_par_image)},
        {"signal-save-settings", [this](call now) { return keep_settings(now, true); }},
        {"signal-restore-settings", [this](call now) { return keep_settings(now, false); }},
    };
    for (const scan_row &row : SCANS)
        all.push_back({row.signal, [this, &row](call now) { return scan(order_of(row, now), now); }});
    return all;
}
