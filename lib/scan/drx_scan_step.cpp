#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "parameters/drx_par_req.h"
#include "parameters/drx_par_str.h"
#include "scan/drx_scan_run.h"
#include "scanner/drx_command.h"
#include "scanner/drx_image.h"

#include <algorithm>
#include <map>
#include <mutex>

namespace
{
std::string log_text(const char *name, const msg_list &list)
{
    std::string text;
    for (const msg_entry &each : list)
        text += (text.empty() ? std::string(name) + ": " : "+") + each.key + ":" + each.value.value_or("");
    return text + "\n";
}

// A part of the log that support takes out by its name. What agrees needs none: the log has it already.
void log_difference(const char *name, const std::string &text, int error)
{
    if (!error)
        return;
    LogPrint(LOG_TIME,
             "drx_scan_check_settings: LOG_START \"%s\"\n%sresult=%d\n"
             "drx_scan_check_settings: LOG_END \"%s\"\n",
             name, text.c_str(), error, name);
}

// ---- the files of an image ----

struct file_row {
    drx_scan_kind kind;
    drx_scan_file drx_scan_engine::*file;
    drx_image_values drx_req::*values;

    // the test that it is ready
    int test_status;
    drx_scan_callback_type after_test;
    int (*test)(drx_req &req);

    // the download
    const char *extension;
    int status; // and one more afterwards
    drx_scan_callback_type before, after;
    int (*transfer)(drx_req &req, const char *path);
    bool answer_is_error; // the after-callback's. Else it stands for an interruption
};
constexpr file_row FILES[] = {
    {DRX_SCAN_KIND_IMAGE, &drx_scan_engine::image, &drx_req::image,                //
     DRX_SCAN_STATUS_CHECK_IMAGE, DRX_AFTER_CHECK_IMAGE_FUNC, drx_check_image,     //
     ".image", DRX_SCAN_STATUS_IMAGE, DRX_BEFORE_IMAGE_FUNC, DRX_AFTER_IMAGE_FUNC, //
     drx_image_to_file, true},
    {DRX_SCAN_KIND_PREVIEW, &drx_scan_engine::preview, &drx_req::preview,                  //
     DRX_SCAN_STATUS_CHECK_PREVIEW, DRX_AFTER_CHECK_PREVIEW_FUNC, drx_check_preview,       //
     ".preview", DRX_SCAN_STATUS_PREVIEW, DRX_BEFORE_PREVIEW_FUNC, DRX_AFTER_PREVIEW_FUNC, //
     drx_preview_to_file, false},
    {DRX_SCAN_KIND_THUMBNAIL, &drx_scan_engine::thumbnail, &drx_req::preview,                      //
     DRX_SCAN_STATUS_CHECK_THUMBNAIL, DRX_AFTER_CHECK_THUMBNAIL_FUNC, drx_check_preview,           //
     ".thumbnail", DRX_SCAN_STATUS_THUMBNAIL, DRX_BEFORE_THUMBNAIL_FUNC, DRX_AFTER_THUMBNAIL_FUNC, //
     drx_preview_to_file, false},
    {DRX_SCAN_KIND_SPECIAL, &drx_scan_engine::special, &drx_req::image, //
     0, DRX_AFTER_CHECK_IMAGE_FUNC, nullptr, // the image's own                            //
     ".pdf", DRX_SCAN_STATUS_IMAGE, DRX_BEFORE_SPECIAL_FUNC, DRX_AFTER_SPECIAL_FUNC, //
     drx_image_to_file, true},
};

const file_row &row_of(drx_scan_kind kind) { return *std::ranges::find(FILES, kind, &file_row::kind); }

bool is_truncated(int result)
{
    return result == DRX_API_WARN_TIFF_TRUNCATED || result == DRX_API_WARN_JPEG_TRUNCATED;
}

// A PDF does not tell its size.
std::string size_difference(const char *name, const drx_scan_file &file)
{
    if (file.type == IMG_TYPE_PDF ||
        (file.width == file.received_width && file.height == file.received_height))
        return "";
    return clv_strdup_printf("%s of %dx%d instead of %dx%d\n", name, file.received_width,
                             file.received_height, file.width, file.height);
}

// ---- the scan ----

void begin_scan(drx_scan_engine &engine)
{
    std::lock_guard lock(engine.stopping);
    engine.is_scanning = true;
}

// True when a stop has ended the scan. After a soft one the connection goes on.
bool end_scan(drx_scan_engine &engine)
{
    std::lock_guard lock(engine.stopping);
    engine.is_scanning = false;
    bool is_hard = engine.stop.stop_requested(), is_soft = engine.soft_stop.exchange(false);
    if (is_soft && !is_hard)
        drx_set_stop(*engine.drx, false);
    return is_soft || is_hard;
}

// The scan that was stopped has become a page, and the batch has others to come.
void goes_on(drx_scan_engine &engine)
{
    std::lock_guard lock(engine.stopping);
    if (engine.scan_count > 1 && !engine.batch_stop && !engine.stop.stop_requested())
        engine.active.ends_soon(false);
}

// Asks again for as long as the scanner waits for its start button or a document.
int scan_or_wait(drx_scan_run &run, bool &is_refused)
{
    for (;;) {
        int result = drx_scan(run.drx);
        if (result == DRX_ERR_TIMEOUT) {
            LogPrint(LOG_TIME, "SCAN: %s\n", drx_err_str(result));
            drx_scan_has_begun(run.engine);
            is_refused = drx_scan_call_status(run.engine, DRX_SCAN_STATUS_WAITING) != 0;
            if (is_refused)
                return result;
            if (!run.engine.soft_stop) {
                drx_script_record(run.drx, "cmd_repeated"); // a script does that by itself
                continue;
            }
        }
        return run.engine.soft_stop ? int(DRX_OK) : result;
    }
}

// Also when the scan was cut off in its middle. Only a scanner that waits for a person may not have begun.
bool has_taken_sheet(const drx_scan_run &run, int result, int images)
{
    constexpr int CUT_OFF[] = {DRX_ERR_STOP_PRESSED,           DRX_API_ERR_INTERUPTED,
                               DRX_API_ERR_TCPIP_READ,         DRX_API_ERR_TCPIP_READ_TO,
                               DRX_API_ERR_TCPIP_READ_TIMEOUT, DRX_API_ERR_SOCKET_GRACEFULLY_CLOSED,
                               DRX_API_ERR_STATUS_MISSING};
    const int mode = run.settings.scan_mode;
    if (result == DRX_OK) // a tray may have been empty
        return images > 0 || (mode != drx_scan_settings::CONTINUOUS && mode != drx_scan_settings::MULTIFRAME);
    return mode != drx_scan_settings::WAIT && std::ranges::count(CUT_OFF, result) > 0;
}

struct {
    std::mutex mutex;
    unsigned count = 0;
    std::map<std::string, unsigned> newest; // of each scanner
} scans;

void note_scan(const std::string &address)
{
    const std::lock_guard lock(scans.mutex);
    scans.newest[address] = ++scans.count;
}
} // namespace

unsigned drx_scan_newest(const std::string &address)
{
    const std::lock_guard lock(scans.mutex);
    const auto found = scans.newest.find(address);
    return found == scans.newest.end() ? 0 : found->second;
}

std::string drx_scan_path(const drx_scan_engine &engine, drx_scan_kind kind, const char *extension)
{
    const auto &config = engine.config;
    bool is_captured = !config.capture_dir.empty() && config.capture_kinds & kind;
    return gen_path({is_captured ? config.capture_dir : config.tmp_dir,
                     clv_strdup_printf("%s%05d%s", config.prefix.c_str(), engine.image_number, extension)});
}

// ---- settings ----

int drx_scan_par_set(drx_scan_run &run, const drx_scan_par_entry &entry, bool is_first)
{
    drx_scan_call_status(run.engine, DRX_SCAN_STATUS_SET_PAR);
    run.info_text = entry.info;
    run.engine.side = entry.side;
    drx_set_side_id(run.drx, entry.side);
    int result = drx_par_set(run.drx, entry.settings.c_str());
    if (result != DRX_OK && run.engine.config.pedantic)
        return result;
    msg_list pairs = drx_par_str_split_msg(entry.settings.c_str());
    if (is_first)
        run.sent = pairs;
    else
        min_lex_split_msg_list_replace_id_list(run.sent, pairs);
    return DRX_OK;
}

int drx_scan_par_set_list(drx_scan_run &run)
{
    drx_scan_call_status(run.engine, DRX_SCAN_STATUS_SET_PAR);
    drx_set_side_id(run.drx, DRX_FRONT);
    for (const drx_scan_par_entry &each : run.engine.config.list_list)
        if (int failed = drx_scan_par_set_single(run, each.settings.c_str()))
            return run.engine.config.pedantic ? failed : int(DRX_OK);
    return DRX_OK;
}

int drx_scan_par_set_single(drx_scan_run &run, const char *text)
{
    int result = drx_par_set(run.drx, text);
    if (result == DRX_OK)
        min_lex_split_msg_list_replace_id_list(run.sent, drx_par_str_split_msg(text));
    return result;
}

int drx_scan_check_par(drx_scan_run &run)
{
    int result = drx_par_get_str_all(run.drx, run.engine.settings);
    run.settings = drx_scan_evaluate(run.engine.settings);
    run.engine.split_count = run.settings.split_count();
    return result;
}

int drx_scan_check_settings(drx_scan_run &run)
{
    drx_scan_engine &engine = run.engine;
    drx_scan_call_status(engine, DRX_SCAN_STATUS_CHECK_SETTINGS);
    std::string settings;
    if (int failed = drx_par_get_str_all(run.drx, settings))
        return run.stop.stop_requested() ? int(DRX_OK) : failed; // a stop says nothing of the page
    msg_list told = drx_par_str_split_msg(settings.c_str());
    min_lex_split_msg_list_remove_set_list(told,
                                           {{"scanmode", {}}, {"bidirectional", {}}, {"docoutput", {}}});
    engine.differences = min_lex_split_msg_cmp_list(told, run.sent);
    const int differ = engine.differences.empty() ? int(DRX_OK) : int(DRX_API_ERR_SCANNER_PAR_DIFFER);
    log_difference("settings-check", log_text("set", run.sent) + log_text("get", told), differ);
    if (differ) {
        engine.differences.insert(engine.differences.begin(), "get:set");
        drx_scan_call(engine, DRX_DEBUG_FUNC);
        engine.differences.clear();
        return differ;
    }
    if (!engine.config.check_w_h || engine.config.flags & DRX_SCAN_NO_CHECK_W_H)
        return DRX_OK;
    const std::string differences =
        (engine.mode & DRX_SCAN_PREVIEW ? size_difference("preview", engine.preview) : "") +
        (engine.mode & DRX_SCAN_IMAGE ? size_difference("image", engine.image) : "");
    const int result = differences.empty() ? int(DRX_OK) : int(DRX_API_ERR_IMAGE_W_H_DIFFER);
    log_difference("check-image-w-h", differences, result);
    return result;
}

// ---- the scan ----

int drx_scan_scan(drx_scan_run &run)
{
    constexpr const char *KNOWS_STOP = "6.70"; // the firmware that does
    constexpr auto TO_BE_HEARD = std::chrono::milliseconds(500), TO_BE_DONE = std::chrono::milliseconds(5000);

    drx_scan_engine &engine = run.engine;
    begin_scan(engine);
    drx_scan_call(engine, DRX_SCAN_BEFORE_SCAN);
    drx_scan_call_status(engine, DRX_SCAN_STATUS_SCAN);
    bool is_refused = false;
    int result = scan_or_wait(run, is_refused);
    int images = run.drx.images;
    if (result == DRX_OK)
        drx_scan_call_status(engine, DRX_SCAN_STATUS_READY);
    if (!is_refused && (images > 0 || drx_scan_stop_token(engine).stop_requested()))
        note_scan(drx_get_host(run.drx).address);
    engine.has_sheet = !is_refused && has_taken_sheet(run, result, images);
    if (!is_refused)
        drx_scan_call(engine, DRX_SCAN_AFTER_SCAN);
    bool is_stopped = end_scan(engine);
    if (images > 0)
        engine.split_count = images;
    if (is_stopped && drx_firmware_version_cmp(drx_get_firmware_str(run.drx), KNOWS_STOP) >= 0)
        drx_briefly(
            run.drx, [&] { drx_sendcmd(run.drx, true, "core+scanctl:stop"); },
            run.stop.stop_requested() ? TO_BE_HEARD : TO_BE_DONE);
    // What was stopped early is a picture, unless the scanner still waited for its start button.
    if (is_stopped && result == DRX_OK && drx_check_image(run.drx) == DRX_ERR_NO_IMAGE_AVAILABLE)
        return DRX_ERR_STOP_PRESSED;
    if (is_stopped && result == DRX_OK)
        goes_on(engine);
    if (result == DRX_OK && engine.config.flags & DRX_SCAN_REFRESH_VIEWER)
        drx_sendcmd(run.drx, true, "AppViewer+Viewer:ref");
    return result;
}

// ---- the files of an image ----

int drx_scan_test_file(drx_scan_run &run, drx_scan_kind kind)
{
    const file_row &row = row_of(kind);
    drx_scan_call_status(run.engine, row.test_status);
    int result = row.test(run.drx);
    static_cast<drx_image_values &>(run.engine.*row.file) = run.drx.*row.values;
    drx_scan_call(run.engine, row.after_test);
    return result;
}

int drx_scan_fetch_file(drx_scan_run &run, drx_scan_kind kind)
{
    const file_row &row = row_of(kind);
    drx_scan_engine &engine = run.engine;
    drx_scan_file &file = engine.*row.file;
    drx_image_values &values = run.drx.*row.values;
    drx_scan_call_status(engine, row.status);
    file.path = drx_scan_path(engine, kind, row.extension);
    clv_unlink(file.path.c_str());
    drx_scan_call(engine, row.before);

    // Other tests have come since this file's own.
    values.width = file.width;
    values.height = file.height;
    int result = row.transfer(run.drx, file.path.c_str());
    if (result != DRX_OK && !is_truncated(result)) {
        clv_unlink(file.path.c_str());
        // Even if the scanner only warns: the page is not there.
        run.drx.status_typ = run.drx.err_typ = DRX_IS_ERROR;
        return result;
    }
    static_cast<drx_image_values &>(file) = values;
    file.type = run.drx.image_type;
    file.transfer_time = run.drx.transfer_seconds;
    engine.format = run.has_pdf() ? int(IMG_TYPE_PDF) : file.type;
    if (int answer = drx_scan_call(engine, row.after))
        return row.answer_is_error ? answer : int(DRX_API_ERR_INTERUPTED);
    drx_scan_call_status(engine, row.status + 1);
    if (is_truncated(result)) // whatever the callbacks have asked the scanner since
        run.drx.status_typ = run.drx.err_typ = DRX_IS_WARNING;
    return result;
}
