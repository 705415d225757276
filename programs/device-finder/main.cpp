#include "dialog/kvn_gtk.h"
#include "scanner/drx_req.h"
#include "settings/clv_device_finder.h"
#include "start/kvn_start.h"
#include "windows/clv_setup.h"

// Finds the scanners of the network, names, wakes and updates them. Several may run side by side.

int main(int argc, char **argv)
{
    if (!kvn_gtk_init(&argc, &argv)) {
        fputs("device-finder needs a display\n", stderr);
        return 1;
    }
    if (!kvn_read_env({.log_variable = "KVN_DEVICE_FINDER_LOG_FILE", .setup = dialog_setup}))
        return 1;
    kvn_env_cfg_open("DEVICE_FINDER_CFG_FILE", LOCK_MODE_NONE);
    drx_init("KVN_DEVICE_FINDER");
    clv_device_finder_run_standalone();
    kvn_env_deinit();
    drx_de_init();
    kvn_env_free();
    return 0;
}
