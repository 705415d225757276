#include "config/model_cfg.h"

#include "config/kvn_cfg.h"
#include "foundation/log.h"

std::atomic<bool> model_cfg_refresh_scanner_viewer = true;

void model_cfg_read_file(const char *path)
{
    if (!path) {
        model_cfg_refresh_scanner_viewer = true;
        return;
    }
    auto cfg = kvn_cfg_read(path);
    if (!cfg)
        return;
    bool is_on = kvn_cfg_id_get_enabled(cfg->root, "model-cfg.refresh-scanner-viewer", true);
    model_cfg_refresh_scanner_viewer = is_on;
    LogPrint(LOG_TIME, "model_cfg: refresh-scanner-viewer %d\n", is_on);
}
