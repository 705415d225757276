/*
 * Translates the engine's status, warning and error callbacks into messages with display flags and
 * a note whether the scan goes on, waits or ends. Each callback builds its message in status or
 * failure, adapts it to the run, hands it to the watcher and returns to the engine whether the
 * scan ends. The functions at the end supply fixed wordings, one of which failure adds to storage
 * errors.
 */
#include "scan/scan_message.h"

#include "foundation/lang.h"
#include "foundation/status_text.h"

namespace
{
scan_message status(const drx_scan_engine &engine)
{
    std::string text = status_get_str(clv_drx_scan_to_kvn_stat(engine.status_code)).text;
    if (engine.status_code == DRX_SCAN_STATUS_WAITING)
        return {text, CLV_STATUS_DISPLAY | CLV_STATUS_INFO, scan_message::WAITS};
    return {text, CLV_STATUS_DISPLAY | CLV_STATUS_WORK};
}

scan_message failure(const drx_scan_engine &engine, bool is_warning)
{
    const int code = engine.error_code;
    std::string text = status_get_str(unsigned(code)).text;
    // Tested before is_warning, so a stop or an interruption is shown as information and ends the
    // scan whichever callback brings it.
    if (code == DRX_ERR_STOP_PRESSED || code == DRX_API_ERR_INTERUPTED)
        return {text, CLV_STATUS_DISPLAY | CLV_STATUS_INFO, scan_message::ENDS};
    if (code == DRX_API_ERR_FILE_OPEN || code == DRX_API_ERR_WRITE_FILE)
        text = scan_message_not_stored(text);
    // Warnings and DRX_ERR_SCANNER get the engine's own status text worked in, if there is one.
    // Other errors keep the text chosen above.
    if ((is_warning || code == DRX_ERR_SCANNER) && !engine.status1.empty())
        text = drx_scan_build_status_text(engine, text.c_str());
    if (!is_warning)
        return {text, CLV_STATUS_TELL_ERROR, scan_message::ENDS};
    if (code == DRX_INFO_SCANNER)
        return {text, CLV_STATUS_DISPLAY | CLV_STATUS_WARNING};
    return {text, CLV_STATUS_TELL_WARNING};
}
} // namespace

int scan_message_follow(drx_scan_engine &engine, const std::function<void(const scan_message &)> &show)
{
    for (int type : {DRX_STATUS_FUNC, DRX_WARNING_FUNC, DRX_ERROR_FUNC}) {
        // The function is copied into each callback because the callbacks outlive this call.
        int result = drx_scan_set_callback(engine, type, [show, type](drx_scan_engine &now) {
            scan_message message =
                type == DRX_STATUS_FUNC ? status(now) : failure(now, type == DRX_WARNING_FUNC);
            message.stop = drx_scan_stop_token(now);
            if (message.scan == scan_message::ENDS)
                activity_scan_trouble(message.text);
            // With nobody there to confirm, the exclusive or takes out the popup bit and switches
            // CLV_STATUS_NOTICE on if it was not set. The next test then fails, so is_single is
            // not called.
            if (message.flags & CLV_STATUS_POPUP_OK && now.config.is_unattended)
                message.flags ^= CLV_STATUS_POPUP_OK | CLV_STATUS_NOTICE;
            if (message.flags & CLV_STATUS_POPUP_OK)
                now.active.is_single(false);
            show(message);
            return int(message.scan == scan_message::ENDS);
        });
        if (result != DRX_SCAN_OK)
            return result;
    }
    return DRX_SCAN_OK;
}

std::string scan_message_not_stored(const std::string &why)
{
    return why + '\n' + lang_get_string("kvn", "The last sheet was not taken: scan it again after that.");
}

scan_message scan_message_broken_off()
{
    return {lang_get_string("scan_status", "The last sheet did not come whole. Scan it again."),
            CLV_STATUS_DISPLAY | CLV_STATUS_INFO};
}

scan_message scan_message_refused(int result)
{
    if (result == DRX_SCAN_RUNNING)
        return {lang_get_string("scan_status", "Scan active"), CLV_STATUS_TELL_INFO};
    return {lang_get_string("scan_status", "Error starting scan thread"), CLV_STATUS_TELL_ERROR,
            scan_message::ENDS};
}
