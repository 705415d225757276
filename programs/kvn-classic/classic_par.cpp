#include "classic_par.h"

#include "foundation/log.h"
#include "parameters/drx_par_entry.h"
#include "parameters/drx_par_req.h"

#include <algorithm>

namespace
{

enum : unsigned { CONNECT = 20001, DISCONNECT = 20011, GET_PARAMETERS = 20013 };

// Previews for the grid must not take as long as the images of these scanners.
int least_preview_scale(const drx_scanner_info &info)
{
    constexpr int LARGE_FIRST = 18, LARGE_LAST = 20; // device types
    return info.device_type >= LARGE_FIRST && info.device_type <= LARGE_LAST ? 6 : 4;
}

void adapt(drx_par &par)
{
    if (drx_par_entry *entry = drx_par_get_entry(par, "fileformat"))
        drx_par_entry_remove_enums_except(*entry, "jpeg+pnm+tiff+bmp+png");
    drx_par_list_remove_setting(par, "pdf_compr");
    if (drx_par_entry *entry = drx_par_get_entry(par, "color_depth")) {
        drx_par_entry_remove_enum(*entry, "16bit");
        drx_par_entry_set_visible(*entry, false);
    }
}

} // namespace

classic_par dlg_par_init(const classic_job &job, bool keeps, const std::function<void(unsigned code)> &status,
                         const std::stop_token &stop)
{
    classic_par answer = {.preview_scale = job.preview_scale};
    const std::shared_ptr<drx_req> req = drx_new_req();
    const drx_stop_with stops(*req, stop);
    drx_set_host(*req, job.addresse.c_str());
    drx_set_proxy(*req, job.proxy.c_str());
    status(CONNECT);
    answer.error = drx_open_within(*req, DRX_AFTER_A_CRASH, [&] { status(DRX_ERR_IN_USE); });
    if (answer.error != DRX_OK)
        return answer;
    status(GET_PARAMETERS);
    // Each alone: one that this scanner has not, or no longer takes, keeps none of the others away.
    if (!keeps && !job.settings.empty() && drx_par_set(*req, job.settings.c_str()) != DRX_OK)
        drx_par_set_single(*req, job.settings.c_str());
    answer.error = drx_par_get_all(*req, answer.par, true);
    if (answer.par) {
        answer.error = DRX_OK;
        adapt(*answer.par);
        drx_info(*req);
        answer.preview_scale = std::max(job.preview_scale, least_preview_scale(req->info));
        drx_par_set_par_range(*answer.par, "preview_scale", answer.preview_scale);
    }
    status(DISCONNECT);
    drx_close(*req);
    LogPrint(LOG_TIME, "dlg_par_init: exit %d\n", answer.error);
    return answer;
}
