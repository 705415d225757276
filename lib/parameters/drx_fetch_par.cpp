/*
 * Fetches the settings of a scanner and fits them to the suite. drx_fetch_par asks for the
 * scanner's information, opens the session, gets the settings and then changes them in place: it
 * adds the suite's own entries, attaches defaults to the colour modes and removes values that are
 * not offered. accept decides after the opening and after the fetch whether to go on, and tells
 * the user about warnings and errors. The information has to come first, as the name of the check
 * file is made from it.
 */
#include "parameters/drx_fetch_par.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "foundation/clv_path.h"
#include "foundation/clv_status_flag.h"
#include "foundation/log.h"
#include "foundation/status_text.h"
#include "parameters/drx_info_show.h"
#include "parameters/drx_par_entry.h"
#include "parameters/drx_par_req.h"
#include "scanner/device_id.h"
#include "scanner/drx_status.h"

#include <algorithm>
#include <glib.h>
#include <unistd.h>

namespace
{

// The set mask of the suite's own settings. Adding and looking up must use the same one, or the
// program flag is not set.
constexpr unsigned PROGRAM_SET = 4;

// A description follows the name and a colon: the value to begin with, the type in brackets, then
// what is allowed. So density begins at 128 and goes from 20 to 200.
constexpr char COLOR[] = " on [enum] on off", EDGE[] = " 0 [range] 0 2000000000";
constexpr struct {
    const char *name, *description;
} SPLIT[] = {
    {"density", " 128 [range] 20 200"},
    {"min_size", " 0 [range] 0 10000"},
    {"extra", " 0 [range] 0 4000"},
    {"edge_top", EDGE},
    {"edge_bot", EDGE},
    {"edge_left", EDGE},
    {"edge_right", EDGE},
    {"color_red", COLOR},
    {"color_green", COLOR},
    {"color_blue", COLOR},
};

// What goes with each colour mode until the user has chosen something else for it.
constexpr struct {
    // Pairs of name and value, joined by a plus sign: photo sets fileformat to tiff and tiff_compr
    // to none.
    const char *mode, *settings;
} OF_COLOR_MODE[] = {
    {"truecolor", "fileformat:jpeg"},
    {"indexed8", "fileformat:tiff"},
    {"grayscale", "fileformat:jpeg"},
    {"photo", "fileformat:tiff+tiff_compr:none"},
    {"lineart", "fileformat:tiff+tiff_compr:g4"},
};

void add_program_settings(drx_par &par)
{
    const auto add = [&par](const std::string &name, const char *description) {
        drx_par_add_entry_from_str(par, name + ":" + description, PROGRAM_SET);
        if (drx_par_entry *entry = drx_par_get_entry(par, name, PROGRAM_SET))
            entry->flags = DRX_PAR_FLAG_PROGRAM;
    };
    // Each row of SPLIT is added once per prefix, so the ten rows make twenty entries besides the
    // unit.
    add("kvn_unit", " pixel [enum] pixel inch mil cm mm");
    for (const std::string kind : {"kvn_asplit_", "kvn_msplit_"})
        for (const auto &row : SPLIT)
            add(kind + row.name, row.description);
}

void restrict_values(drx_par &par)
{
    // A scanner need not have each of these entries, so each lookup is tested before its values
    // are cut down.
    const auto entry = [&par](const char *name) { return drx_par_get_entry(par, name, DRX_PAR_ALL); };
    if (drx_par_entry *format = entry("fileformat"))
        drx_par_entry_remove_enums_except(*format, "jpeg+pnm+tiff+tf8+bmp+pdf+png+orginal");
    if (drx_par_entry *compression = entry("tiff_compr"))
        drx_par_entry_remove_enums_except(*compression, "none+g4+jpeg+lzw");
    if (drx_par_entry *mode = entry("scanmode"); mode && drx_par_entry_enum_exist(*mode, "multiframe"))
        drx_par_entry_remove_enum(*mode, "multiframe");
    // Besides losing 16bit the entry is hidden, but it stays in the settings with its other
    // values.
    if (drx_par_entry *depth = entry("color_depth"); depth && !global_prop.offer_color_depth) {
        if (drx_par_entry_enum_exist(*depth, "16bit"))
            drx_par_entry_remove_enum(*depth, "16bit");
        drx_par_entry_set_visible(*depth, false);
    }
}

// For whoever adapts the suite to a new model: what it says of itself, once the folder for it is there.
void keep_description(const drx_req &req)
{
    const std::string folder = gen_path({KVN_ENV.path_tmp, "ScannerSettings"});
    if (access(folder.c_str(), R_OK | W_OK) != 0)
        return;
    // Characters other than ASCII letters and digits become dashes, so "5.1 b" goes into the file
    // name as "5-1-b". An empty version counts as "0".
    std::string firmware = req.info.firmware_version.empty() ? "0" : req.info.firmware_version;
    std::ranges::replace_if(
        firmware, [](char c) { return !g_ascii_isalnum(c); }, '-');
    const std::string id = gen_device_id(
        "drx-par", {req.info.device_type, req.info.device_class, req.info.sub_device_type}, firmware.c_str());
    const drx_host &host = drx_get_host(req);
    // This works with a request of its own and runs before drx_fetch_par opens its session. Its
    // result is not looked at, so a failure here does not hinder the fetch.
    drx_info_show(gen_path({folder, id}).c_str(), host.address.c_str(),
                  host.proxy.empty() ? nullptr : host.proxy.c_str(), req.owner);
}

// True: the fetch goes on.
bool accept(drx_req &req, int result, const std::function<void(const char *text, uint32_t flags)> &tell)
{
    // A result other than DRX_OK is logged. After a stop the fetch ends without a word to the
    // user, a warning is told and the fetch goes on, and anything else is told and ends it.
    if (result == DRX_OK)
        return true;
    LogPrint(LOG_TIME, "drx_fetch_par: ERROR %d\n", result);
    if (drx_get_stop(req))
        return false;
    const status_text status = status_get_str(static_cast<unsigned>(result));
    const bool is_warning = status.severity == SEVERITY_WARNING;
    if (tell)
        tell(is_warning ? drx_build_status_text(req, status.text.c_str()).c_str() : status.text.c_str(),
             is_warning ? CLV_STATUS_TELL_WARNING : CLV_STATUS_TELL_ERROR);
    return is_warning;
}

std::string check_file_of(const drx_req &req)
{
    const drx_scanner_info &info = req.info;
    return gen_check_cfg_file_name(KVN_ENV.path_config.c_str(), "Dravex",
                                   {info.firmware_major, info.firmware_minor},
                                   {info.device_type, info.device_class, info.sub_device_type}, "par-check");
}

} // namespace

std::shared_ptr<drx_par> drx_fetch_par(const std::shared_ptr<drx_req> &req,
                                       const std::function<void(const char *text, uint32_t flags)> &tell,
                                       std::chrono::seconds patience)
{
    req->home_path = KVN_ENV.path_drx;
    // A failure here does not end the fetch: the opening below decides that and tells the user.
    if (drx_info(*req) == DRX_OK) {
        keep_description(*req);
        drx_print_info(LogGetFd() ? LogGetFd() : stdout, req->info, "scanner-info:");
    }
    req->par_check_file = global_prop.par_check ? check_file_of(*req) : "";
    std::shared_ptr<drx_par> par;
    const auto in_use = [&] {
        if (tell)
            tell(status_get_str(DRX_ERR_IN_USE).text.c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_WORK);
    };
    // The order counts: settings are asked for only once the opening was accepted, be it with a
    // warning. Even an accepted fetch may leave `par` null, hence the last test.
    if (!accept(*req, drx_open_within(*req, patience, in_use), tell) ||
        !accept(*req, drx_par_get_all_ext(req, par, true), tell) || !par)
        return nullptr;

    // Adds duplex to the image settings too, and it keeps the sets it already belongs to.
    if (drx_par_entry *duplex = drx_par_get_entry(*par, "duplex", DRX_PAR_ALL))
        duplex->set_mask |= DRX_PAR_IMAGE;
    add_program_settings(*par);
    par->active_mode = DRX_PAR_SCAN;
    if (drx_par_entry *mode = drx_par_get_entry(*par, "colormode")) {
        mode->set_list = "fileformat+tiff_compr+pdf_compr";
        for (const auto &row : OF_COLOR_MODE)
            drx_par_entry_put_saved_par(*mode, row.mode, row.settings);
    }
    restrict_values(*par);
    return par;
}
