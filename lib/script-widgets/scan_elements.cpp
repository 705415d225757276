/*
 * An invisible widget that ties a scan engine to the signals of a layout. Signals for a single
 * scan, a batch, a stop or a setup reach scan, the engine or setup. The callbacks that
 * follow_engine sets then report each sheet as begin, new image, data and commit, and an abort
 * when a run starts or ends broken off. A refusal by whoever receives them ends the scan. What the
 * callbacks use lives in the widget's members, so the engine has to end before those do.
 */
#include "config/kvn_env.h"
#include "dialog/widget_class.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "imgmng/img_transaction.h"
#include "parameters/drx_par.h"
#include "platform/gui_call.h"
#include "scan/scan_message.h"
#include "scan/scan_request.h"
#include "script-widgets/scan_job.h"
#include "script/clv_status_signal.h"
#include "script/elements.h"
#include "script/script_module.h"
#include "script/script_state.h"
#include "script/signal_command.h"

#include <utility>

// A scan engine in a layout: it hears commands as signals, and sends what it scans as signals to whoever
// keeps the pages.

namespace
{

constexpr int WHOLE_BATCH = 10000;

// It shows nothing; as a widget it ends with the window.
struct scr_scan_thread {
    explicit scr_scan_thread(GtkWidget *its_self) : self(its_self)
    {
        // The callbacks hold this. The engine is therefore dropped on "destroy", while the members
        // are still there.
        on_signal(self, "destroy", [this] { engine = nullptr; }); // waits until its thread is done
    }
    void follow_engine();
    void scan(int count);
    void setup();
    void tell(const scan_message &message) const;
    // On the engine's thread: the bus hands it to the windows and waits. Other than 0: they refuse it.
    int send(const std::string &signal, img_put *put) const
    {
        // A signal that the layout has not named counts as accepted, and the scan goes on.
        return signal.empty() ? 0 : kvn_script_signal_send({.name = signal.c_str(), .record = put});
    }
    std::shared_ptr<scan_job> job() const
    {
        // Null if the script has ended, no variable is named, or it holds no job. Callers then do
        // without one.
        const kvn_script_ptr alive = script.lock();
        return alive && !var_job.empty() ? kvn_script_var_as<scan_job>(*alive, "kvn-job-t", var_job.c_str())
                                         : nullptr;
    }

    GtkWidget *const self;
    std::weak_ptr<kvn_script> script;
    std::string var_par, var_job;
    std::string signal_status, signal_begin, signal_new_image, signal_data, signal_commit, signal_abort;
    bool has_begun = false; // the sheet on its way; on the engine's thread
    bool has_job = false;   // when the scan began
    std::unique_ptr<drx_scan_engine> engine = drx_scan_new("127.0.0.1:8080", nullptr);
};

void scr_scan_thread::follow_engine()
{
    // Wraps a step: 0 lets the engine go on, everything else stops it with DRX_API_ERR_INTERUPTED.
    // If act returns 1, for example, the operator reads why and the engine gets the error;
    // SIGNAL_GIVEN_UP ends the scan in the same way, but without the message.
    const auto on = [this](int step, std::function<int(drx_scan_engine &)> act) {
        drx_scan_set_callback(*engine, step, [this, act = std::move(act)](drx_scan_engine &now) {
            const int result = act(now);
            if (result == 0)
                return 0;
            // Nobody keeps this page, nor would the next ones be kept.
            if (result != SIGNAL_GIVEN_UP)
                tell({has_job
                          ? lang_get_string("kvn", "The page cannot be stored in the job. Is the disk full?")
                          : lang_get_string("kvn", "INFO: no job loaded"),
                      CLV_STATUS_TELL_ERROR});
            return now.error_code = DRX_API_ERR_INTERUPTED;
        });
    };
    // The answer is not looked at: if nothing was open, the run starts just the same.
    on(DRX_START_FUNC, [this](auto &) {
        img_put nothing{};
        send(signal_abort, &nothing); // what an earlier run has left open
        return 0;
    });
    // A sheet comes whole, with both sides, or not at all. Nothing is held while the scanner waits for it.
    on(DRX_SCAN_SEQ_START_FUNC, [this](auto &) { return has_begun = false, 0; });
    on(DRX_SEQ_START_FUNC, [this](drx_scan_engine &now) {
        img_put page{.typ = 0, .format = now.format};
        // The begin signal goes out once for each sheet. On the front, has_begun changes from
        // false to true and both signals are sent; on the back it is true already, so 0 stands in
        // and only the new image is sent. If the begin is refused, the new image is not offered.
        const int result = std::exchange(has_begun, true) ? 0 : send(signal_begin, &page);
        return result ? result : send(signal_new_image, &page);
    });
    // Each step that leaves a file, the member of the engine that names it, and the kind under
    // which it is sent.
    static constexpr struct {
        int step;
        drx_scan_file drx_scan_engine::*file;
        img_mng_put_typ typ;
    } FILES[] = {
        {DRX_AFTER_PREVIEW_FUNC, &drx_scan_engine::preview, PUT_PREVIEW},
        {DRX_AFTER_IMAGE_FUNC, &drx_scan_engine::image, PUT_IMAGE},
        {DRX_AFTER_SPECIAL_FUNC, &drx_scan_engine::special, PUT_SPECIAL},
        {DRX_AFTER_INFO_FUNC, &drx_scan_engine::info, PUT_INFO},
    };
    // The callbacks keep a reference to their row, which is valid later only because FILES is
    // static.
    for (const auto &row : FILES)
        on(row.step, [this, &row](drx_scan_engine &now) {
            // The path and the format are those of this moment; the engine goes on only after the
            // signal has been answered.
            img_put put{.typ = row.typ,
                        .file = (now.*row.file).path,
                        .format = now.format,
                        .side = now.side,
                        .split_page = now.split_page,
                        .split_count = now.split_count,
                        .scan_time = uint32_t(now.scan_time)};
            return send(signal_data, &put);
        });
    on(DRX_SCAN_SEQ_END_FUNC, [this](auto &) {
        img_put nothing{};
        // A sheet without a page has begun nothing, so there is nothing to commit. The flag is
        // cleared by the next sheet, not here.
        return has_begun ? send(signal_commit, &nothing) : 0;
    });
    on(DRX_STOP_FUNC, [this](drx_scan_engine &now) {
        if (now.has_sheet)
            tell(scan_message_broken_off());
        drx_scan_over(now);
        // This runs on the engine's thread, while the state belongs to the windows, so the change
        // is handed to the GUI thread. A state that is already set is left as it is.
        gui_call([] { // a window has a state of its own, and a layout by itself may have begun with none
            if (script_signal_get_default_state() == STATE_NONE)
                kvn_script_change_state_by_id(nullptr, STATE_SCAN_READY);
        });
        return 0;
    });
    scan_message_follow(*engine, [this](const scan_message &message) {
        tell(message);
        // A message that ends the scan also takes back the sheet that was begun; other messages
        // only inform.
        if (message.scan == scan_message::ENDS) {
            img_put nothing{};
            send(signal_abort, &nothing);
        }
    });
}

void scr_scan_thread::tell(const scan_message &message) const
{
    LogPrint(LOG_TIME, "scan_thread: %s\n", message.text.c_str());
    // The record only borrows the text, so the message has to live until the signal has been
    // handled.
    clv_status_record record{message.text.c_str(), message.flags};
    if (!signal_status.empty())
        kvn_script_signal_send({.name = signal_status.c_str(), .record = &record});
}

void scr_scan_thread::scan(int count)
{
    // A second start is only logged; the scan under way is not disturbed.
    if (drx_scan_busy(*engine)) {
        LogPrint(LOG_TIME, "scan_thread: scan busy\n");
        return;
    }
    // Noted at the start, because the callbacks need it later to word a refusal: either there is
    // no job, or the page could not be stored in it.
    has_job = !script_module_get_job_capture_path().empty();
    // The program's scanner is taken just when it has a host and the window has no job variable.
    // With a job, the host and proxy from the last setup stay.
    if (const auto par = script_module_get_drx_par(SLOT_MAIN); par && !par->scanner.host.empty() && !job()) {
        drx_scan_set_host(*engine,
                          par->scanner.host.c_str()); // the program's, unless its window names another one
        drx_scan_set_proxy(*engine, par->scanner.proxy.c_str());
    }
    scan_request request{.count = count, .directory = KVN_ENV.path_drx_tmp};
    const kvn_script_ptr alive = script.lock();
    // Without a parameter variable the request keeps its own default settings. With one, the same
    // text is also left in the job, so that the window can see what was scanned with.
    if (alive && !var_par.empty())
        if (const auto par = kvn_script_var_as<drx_par>(*alive, "drx-par-t", var_par.c_str())) {
            request.settings = drx_par_gen_str(*par);
            if (const auto its = job())
                its->settings = request.settings;
        }
    // If the scan does not start, the result goes to the operator as a message.
    if (const int result = scan_start(*engine, request); result != DRX_SCAN_OK)
        tell(scan_message_refused(result));
}

void scr_scan_thread::setup()
{
    if (const auto its = job()) { // without one it keeps its scanner
        // Changes in the job reach the engine only here, so the setup signal has to come after
        // them and before the scan.
        drx_scan_set_host(*engine, its->host.c_str());
        drx_scan_set_proxy(*engine, its->proxy.c_str());
    }
}

GtkWidget *clv_scan_thread_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    // Registered once; the later widgets share the type.
    static const GType type = widget_class<scr_scan_thread>("ScrScanThread", GTK_TYPE_HBOX);
    GtkWidget *const widget = widget_new(type);
    auto &self = members<scr_scan_thread>(widget);
    self.script = script.shared_from_this();
    // Copies each value, as the members outlive this call. A missing name becomes empty, which
    // send and tell take as nothing to send.
    const auto text = [&item](const char *name, const char *otherwise = "") {
        return std::string(kvn_script_get_str(item, name, otherwise));
    };
    self.var_par = text("var_drx_par");
    self.var_job = text("var_kvn_job");
    self.signal_status = text("signal_status");
    self.signal_begin = text("signal_begin");
    self.signal_new_image = text("signal_new_image");
    self.signal_data = text("signal_data");
    self.signal_commit = text("signal_commit");
    self.signal_abort = text("signal_abort");
    self.follow_engine();
    // Both scans differ just in the count. Stop and setup are marked BESIDE_ANYTHING, the two
    // starts are not. The lambdas hold a reference to the members, which the widget keeps alive.
    kvn_script_signal_listen(
        widget, {{text("signal_single_scan", "signal-single-scan"), [&self] { self.scan(1); }},
                 {text("signal_batch_scan", "signal-batch-scan"), [&self] { self.scan(WHOLE_BATCH); }},
                 {text("signal_scan_stop", "signal-scan-stop"), BESIDE_ANYTHING,
                  [&self] { drx_scan_stop(*self.engine); }},
                 {text("signal_setup", "signal-setup"), BESIDE_ANYTHING, [&self] { self.setup(); }}});
    return scr_pack(script, item, parent, widget);
}

} // namespace

std::span<const kvn_script_element> scr_scan_elements()
{
    static constexpr kvn_script_element rows[] = {{"scan_thread", clv_scan_thread_script}};
    return rows;
}
