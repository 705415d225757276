#include "mainwin/scanner_cache.h"

#include "config/kvn_env.h"
#include "config/model_cfg.h"
#include "foundation/log.h"
#include "scanner/device_id.h"
#include "scanner/drx_par_entry.h"
#include "scanner/drx_req.h"
#include "script/script_signal.h"
#include "settings/clv_drx_connect.h"

#include <algorithm>

namespace
{

struct cached {
    std::string host, proxy, mac;
    std::shared_ptr<drx_par> par;
};
std::vector<cached> cache; // the one used last comes first
constexpr size_t CACHED = 12;

constexpr std::chrono::seconds AFTER_A_CRASH(32);

// What differs from model to model: the signals that make sense, and switches of the program.
void check_scanner_model(const drx_scanner_info &info)
{
    const auto file = [&info](const char *kind) {
        return KVN_ENV ? gen_check_cfg_file_name(KVN_ENV->path_config.c_str(), "Dravex",
                                                 {info.firmware_major, info.firmware_minor},
                                                 {info.device_type, info.device_class, info.sub_device_type},
                                                 kind)
                       : "";
    };
    const std::string signals = file("signal-cfg"), model = file("model-cfg");
    kvn_script_signal_check_config_file(signals.empty() ? nullptr : signals.c_str());
    model_cfg_read_file(model.empty() ? nullptr : model.c_str());
}

} // namespace

std::shared_ptr<drx_par> kvn_connect_get_drx_par(GtkWidget *status, kvn_scanner_cfg &scanner)
{
    if (scanner.host.empty())
        return nullptr;
    auto found = std::ranges::find_if(cache, [&scanner](const cached &each) {
        return each.host == scanner.host &&
               (each.proxy.empty() || scanner.proxy.empty() || each.proxy == scanner.proxy);
    });
    if (found == cache.end()) {
        const drx_connect_result answer =
            clv_try_drx_connect(status, scanner.host.c_str(), scanner.proxy.c_str(), scanner.mac.c_str());
        if (answer.status != DRX_CONNECT_STATUS_CONNECTED) {
            LogPrint(LOG_TIME, "%s: WARNING not connected\n", __func__);
            return nullptr;
        }
        const auto par =
            drx_get_par(status, scanner.host.c_str(), scanner.proxy.c_str(), nullptr, {}, AFTER_A_CRASH);
        if (!par)
            return nullptr;
        cache.insert(cache.begin(), {scanner.host, scanner.proxy, answer.mac, par});
        if (cache.size() > CACHED)
            cache.pop_back();
    } else {
        std::rotate(cache.begin(), found, found + 1);
    }
    kvn_script_signal_check_config_file(nullptr); // that of the scanner before
    const cached &used = cache.front();
    if (!used.mac.empty())
        scanner.mac = used.mac;
    check_scanner_model(used.par->req->info);
    const drx_par_entry *size = drx_par_get_entry(*used.par, "docsize");
    kvn_script_signal_set_sensitive(nullptr, "signal-kvn-settings-user-format",
                                    size && drx_par_entry_get_enum(*size, "user"));
    return used.par;
}

void kvn_connect_clear_cache() { cache.clear(); }
