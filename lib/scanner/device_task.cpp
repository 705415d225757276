#include "scanner/device_task.h"

#include "foundation/lang.h"
#include "net/wake_on_lan.h"
#include "scanner/drx_command.h"
#include "scanner/drx_transfer.h"

std::string device_task::status() const
{
    switch (upload_) {
    case RUNS:
        return lang_get_string("device-finder", "Upload firmware") + (" " + std::to_string(req_.bytes_sent));
    case SUCCEEDED: return lang_get_string("device-finder", "Upload firmware success");
    case FAILED: return lang_get_string("device-finder", "Upload firmware failed");
    default: break;
    }
    switch (action) {
    case DEVICE_REFRESH: return lang_get_string("device-finder", "Refresh");
    case DEVICE_WAKE_UP: return lang_get_string("device-finder", "Wait for wakeup");
    case DEVICE_SHUTDOWN: return lang_get_string("device-finder", "Shutdown");
    case DEVICE_REBOOT: return lang_get_string("device-finder", "Reboot");
    default: return lang_get_string("device-finder", "Upload firmware");
    }
}

device_outcome device_task::run()
{
    return action == DEVICE_REFRESH ? refresh() : action == DEVICE_WAKE_UP ? wake_up() : switch_off();
}

device_outcome device_task::refresh()
{
    device_outcome outcome;
    outcome.answer = ask_scanner_all(scanner.host, scanner.proxy, stop_.get_token());
    if (outcome.answer.error == DRX_OK)
        outcome.is_on = true;
    else if (!stop_.stop_requested()) // else it was not given the time to answer
        outcome.is_on = false;
    return outcome;
}

device_outcome device_task::wake_up()
{
    for (const std::string &mac : {scanner.mac, scanner.mac2})
        if (!mac.empty())
            wake_on_lan(mac.c_str());
    if (await_scanner(scanner.host, scanner.proxy, stop_.get_token()).error == DRX_OK)
        return {lang_get_string("device-finder", "Wakeup success"), true};
    return {lang_get_string("device-finder", "Wakeup timeout, try again"), {}};
}

// The second address first: it may go off with the other one.
bool device_task::at_each_address(const std::function<bool()> &ask)
{
    bool all = true;
    for (const int which : {1, 0}) {
        const std::string &address = which ? scanner.ip2 : scanner.host;
        if (address.empty())
            continue;
        if (stop_.stop_requested()) // the session that it has interrupted is closed where it is open
            return false;
        drx_add_host(req_, address.c_str(), scanner.proxy.c_str(), which);
        drx_change_host(req_, which);
        all &= ask();
    }
    return all;
}

// After an update the scanner starts anew or stays off. With half a firmware it might never start again: it
// goes on with the one that runs, and can be asked to take the whole.
device_outcome device_task::switch_off()
{
    const drx_stop_with stopped(req_, stop_.get_token());
    if (action == DEVICE_UPDATE_REBOOT || action == DEVICE_UPDATE_SHUTDOWN) {
        upload_ = RUNS;
        const bool went = at_each_address([this] {
            drx_chopt(req_, "none+update+reboot");
            return drx_firmware_upload(req_, firmware_) == DRX_OK;
        });
        upload_ = went ? SUCCEEDED : FAILED;
        if (!went)
            return {status(), {}};
    }
    const bool starts_anew = action == DEVICE_REBOOT || action == DEVICE_UPDATE_REBOOT;
    const bool went = at_each_address([&] {
        const bool obeys = drx_open(req_) == DRX_OK &&
                           (starts_anew ? drx_shutdown_reboot(req_) : drx_shutdown(req_)) == DRX_OK;
        drx_close(req_);
        return obeys;
    });
    device_outcome outcome;
    if (action != DEVICE_SHUTDOWN)
        outcome.status = status();
    if (went && !starts_anew)
        outcome.is_on = false;
    return outcome;
}
