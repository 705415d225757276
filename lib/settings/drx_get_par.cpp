/*
 * Fetches the settings of a scanner while wait_for() runs the work, and prepares the set for
 * script recording. It uses the caller's request or makes one from host and proxy. The result is
 * null if the wait fails or nothing was fetched.
 */
#include "settings/drx_get_par.h"

#include "dialog/clv_status.h"
#include "dialog/wait_for.h"
#include "parameters/drx_fetch_par.h"
#include "parameters/drx_par_entry.h"
#include "platform/gui_call.h"
#include "script/script_record.h"
#include "script/signal_properties.h"

std::shared_ptr<drx_par> drx_get_par(GtkWidget *status, const char *host, const char *proxy,
                                     std::shared_ptr<drx_req> req, const std::stop_token &stop,
                                     std::chrono::seconds patience)
{
    // Only a request made here is closed here; the caller's stays open.
    const bool is_own = !req;
    if (is_own) {
        req = drx_new_req();
        drx_set_host(*req, host);
        drx_set_proxy(*req, proxy);
    }
    std::shared_ptr<drx_par> par;
    const auto fetch = [&](const std::stop_token &own_stop) {
        // A default stop token can never be stopped, so the one from wait_for() takes its place.
        const std::stop_token &ends = stop.stop_possible() ? stop : own_stop;
        const drx_stop_with stopped(*req, ends);
        par = drx_fetch_par(
            req, [&](const char *text, uint32_t flags) { clv_status_put(status, text, flags, ends); },
            patience);
        if (is_own)
            drx_close(*req);
    };
    if (!wait_for(fetch) || !par)
        return nullptr;

    // Asks at each change whether a recording runs, so one started later is covered too.
    par->callback = [](const std::string &name, const std::string &value) {
        if (!kvn_script_signal_get_record())
            return;
        std::string change;
        drx_par_str_add(change, {name, value});
        kvn_script_signal_record_add("signal-script-settings-set", change.c_str());
    };
    const drx_par_entry *size = drx_par_get_entry(*par, "docsize");
    // False as well when the scanner has no "docsize" at all.
    const bool has_format = size && drx_par_entry_get_enum(*size, "user");
    gui_call([has_format] { kvn_script_signal_enable("signal-kvn-settings-user-format", has_format); }, stop);
    return par;
}
