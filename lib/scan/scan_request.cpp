/*
 * Prepares an engine for one run and starts it. The engine is used again from run to run, so the
 * parameters and info lines of the last run are cleared before new ones are added. scan_start
 * first makes sure that no run is active, then sets the scanner, parameters, info and checks, and
 * after these the folder and prefix that the numbering of the files depends on.
 */
#include "scan/scan_request.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "config/kvn_version.h"
#include "config/model_cfg.h"
#include "foundation/clv_dir.h"

#include <algorithm>
#include <charconv>

namespace
{
// "kvn-00007.image" is 7; -1: none of the engine's files.
int number_of(std::string_view name, std::string_view prefix)
{
    if (!name.starts_with(prefix))
        return -1;
    name.remove_prefix(prefix.size());
    // Stays -1 when no digits follow the prefix or the number does not fit into an int, as
    // from_chars then leaves it alone.
    int number = -1;
    const char *end = std::from_chars(name.data(), name.data() + name.size(), number).ptr;
    // The digits must end at a dot: "kvn-12x.image" gives -1 although 12 was read.
    return name.substr(size_t(end - name.data())).starts_with('.') ? number : -1;
}

// Behind all files that lie there.
int next_number(const drx_scan_engine &engine)
{
    // Starting from -1, empty folders give 0. If the highest number is 3 in one folder and 7 in
    // the other, the next is 8.
    int last = -1;
    for (const std::string &directory : {engine.config.tmp_dir, engine.config.capture_dir})
        if (!directory.empty())
            for (const std::string &name : dir_list(directory.c_str()))
                last = std::max(last, number_of(name, engine.config.prefix));
    return last + 1;
}

void set_scanner(drx_scan_engine &engine, const scan_request &request)
{
    // The engine asks a new scanner what it is, which takes time.
    const drx_host &now = drx_get_host(*engine.drx);
    // Without a host, the proxy of the request is ignored too. A change of either one sets both.
    if (request.host.empty() || (request.host == now.address && request.proxy == now.proxy))
        return;
    drx_scan_set_host(engine, request.host.c_str());
    drx_scan_set_proxy(engine, request.proxy.c_str());
}

void set_parameters(drx_scan_engine &engine, const scan_request &request)
{
    drx_scan_del_par_all(engine);
    if (!request.settings.empty())
        drx_scan_add_par_scan(engine, request.settings.c_str());
    // The turns go through the same function as the settings, which have been added before them.
    const struct {
        const std::vector<std::string> &texts;
        int (*add)(drx_scan_engine &engine, const char *text);
    } LISTS[] = {{request.turns, drx_scan_add_par_scan},
                 {request.for_scans, drx_scan_add_par_list},
                 {request.regions, drx_scan_add_par_image},
                 {request.front, drx_scan_add_par_image_front},
                 {request.back, drx_scan_add_par_image_back}};
    for (const auto &[texts, add] : LISTS)
        for (const std::string &each : texts)
            if (!each.empty())
                add(engine, each.c_str());
}

void set_info(drx_scan_engine &engine, const scan_request &request)
{
    drx_scan_clr_info(engine);
    if (std::string id = kvn_env_get("WORKSTATION_ID"); !id.empty())
        drx_scan_set_info(engine, "workstation_id", id);
    if (std::string time = kvn_env_get("JOB_CREATE_TIME"); !time.empty())
        drx_scan_set_info(engine, "job_create_time", atoi(time.c_str()));
    if (!request.application.empty())
        drx_scan_set_info(engine, "application", request.application + " " + KVN_VERSION);
    if (!request.user.empty())
        drx_scan_set_info(engine, "kvn_capture_user", request.user);
    for (const auto &[name, value] : request.info)
        drx_scan_set_info(engine, name.c_str(), value);
}

void set_checks(drx_scan_engine &engine, const scan_request &request)
{
    drx_scan_set_check_settings(engine, request.check_settings);
    drx_scan_set_pedantic(engine, global_prop.pedantic);
    drx_scan_set_check_w_h(engine, KVN_ENV.check_image_sizes && global_prop.check_image_sizes);
    engine.drx->customer_flags = 0; // the user may have changed his mind
    drx_scan_set_customer_flags(engine, KVN_ENV.warnings_off);
    // The flag is cleared explicitly when it is not wanted, since the engine may still have it
    // from an earlier run.
    bool refresh = request.refresh_viewer && model_cfg_refresh_scanner_viewer;
    (refresh ? drx_scan_set_flags : drx_scan_clr_flags)(engine, DRX_SCAN_REFRESH_VIEWER);
}
} // namespace

int scan_start(drx_scan_engine &engine, const scan_request &request)
{
    // Ahead of all setters, since these would change the engine under the active run.
    if (drx_scan_busy(engine))
        return DRX_SCAN_RUNNING;
    set_scanner(engine, request);
    set_parameters(engine, request);
    set_info(engine, request);
    set_checks(engine, request);
    drx_scan_set_tmp_dir(engine, request.directory.c_str());
    drx_scan_set_prefix(engine, request.prefix.c_str());
    drx_scan_set_scan_count(engine, request.count);
    // The callback of scan_message_follow reads this and then shows no popup that has to be
    // confirmed.
    engine.config.is_unattended = request.is_unattended;
    drx_scan_set_activity(engine, request.activity, request.job);
    // next_number searches with the engine's tmp_dir and prefix, so both must have been set by
    // now.
    return drx_scan_start(engine, request.first_number < 0 ? next_number(engine) : request.first_number,
                          request.mode);
}
