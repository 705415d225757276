/*
 * Hands out the settings of a scanner from a short list, or connects to it and adds them. Both
 * ways leave the entry at the front, and the steps behind them take the address, the model and the
 * state of the user format from there.
 */
#include "mainwin/scanner_cache.h"

#include "foundation/log.h"
#include "parameters/drx_par_entry.h"
#include "scanner/drx_req.h"
#include "script/signal_properties.h"
#include "script/signal_widgets.h"
#include "settings/clv_drx_connect.h"
#include "settings/scanner_model.h"

#include <algorithm>

namespace
{

struct cached {
    std::string host, proxy, mac;
    std::shared_ptr<drx_par> par;
};
std::vector<cached> cache; // the one used last comes first
constexpr size_t CACHED = 12;

} // namespace

std::shared_ptr<drx_par> kvn_connect_get_drx_par(GtkWidget *status, kvn_scanner_cfg &scanner,
                                                 std::string &error)
{
    if (scanner.host.empty())
        return nullptr;
    // Proxies tell two entries apart when both are given and differ; an empty one on either side
    // matches, so the host decides.
    auto found = std::ranges::find_if(cache, [&scanner](const cached &each) {
        return each.host == scanner.host &&
               (each.proxy.empty() || scanner.proxy.empty() || each.proxy == scanner.proxy);
    });
    if (found == cache.end()) {
        const drx_connect_result answer = clv_try_drx_connect(
            status, scanner.host.c_str(), scanner.proxy.c_str(), scanner.mac.c_str(), true);
        // A failure up to here leaves the list as it was, so the next call tries to connect again.
        if (answer.status != DRX_CONNECT_STATUS_CONNECTED) {
            error = answer.error;
            LogPrint(LOG_TIME, "%s: WARNING not connected\n", __func__);
            return nullptr;
        }
        const auto par =
            drx_get_par(status, scanner.host.c_str(), scanner.proxy.c_str(), nullptr, {}, DRX_AFTER_A_CRASH);
        if (!par)
            return nullptr;
        // The newest goes to the front, so a thirteenth entry pushes out the one unused for
        // longest. Its settings live on while somebody still shares them.
        cache.insert(cache.begin(), {scanner.host, scanner.proxy, answer.mac, par});
        if (cache.size() > CACHED)
            cache.pop_back();
    } else {
        // Moves the found one forward and keeps the order of the others: A B C becomes C A B when
        // C is wanted.
        std::rotate(cache.begin(), found, found + 1);
    }
    kvn_script_signal_check_config_file(nullptr); // that of the scanner before
    const cached &used = cache.front();
    if (!used.mac.empty())
        scanner.mac = used.mac;
    scanner_model_use(used.par->req->info);
    const drx_par_entry *size = drx_par_get_entry(*used.par, "docsize");
    // A scanner without "docsize", or without "user" among its values, turns the command off.
    kvn_script_signal_set_sensitive(nullptr, "signal-kvn-settings-user-format",
                                    size && drx_par_entry_get_enum(*size, "user"));
    return used.par;
}

void kvn_connect_clear_cache() { cache.clear(); }
