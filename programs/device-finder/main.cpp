#include "config/kvn_env.h"
#include "dialog/kvn_gtk.h"
#include "foundation/app_signal.h"
#include "platform/gui_call.h"
#include "quickscan/clv_quick_scan.h"
#include "scanner/drx_req.h"
#include "script/signal_call.h"
#include "settings/clv_device_finder.h"
#include "start/kvn_start.h"
#include "windows/clv_setup.h"

// Finds the scanners of the network, names, wakes and updates them. Several may run side by side.

namespace
{

GtkWidget *quick_scan_top = nullptr; // null: not open

GtkWidget *open_quick_scan(const kvn_scanner_cfg &scanner)
{
    if (quick_scan_top) {
        gui_post([message = clv_quick_scan_message_of(scanner)] {
            kvn_script_signal_send("signal-pad-setup-scanner", message.c_str());
        });
        return quick_scan_top;
    }
    quick_scan_top = clv_quick_scan_top_new(true);
    g_signal_connect(quick_scan_top, "destroy", G_CALLBACK(gtk_widget_destroyed), &quick_scan_top);
    GtkWidget *const quick_scan = clv_quick_scan_top_get_quick_scan_win(quick_scan_top);
    clv_quick_scan_set_scanner(quick_scan, scanner);
    gui_post(
        unless_gone(quick_scan, [quick_scan] { clv_quick_scan_setup(quick_scan); })); // when it is on show
    return quick_scan_top;
}

} // namespace

int main(int argc, char **argv)
{
    if (const std::string_view option = argc > 1 ? argv[1] : ""; option == "-h" || option == "-help") {
        puts("device-finder\nFinds the scanners of the network, names, wakes and updates them. No options.");
        return 0;
    }
    if (!kvn_gtk_init(&argc, &argv)) {
        fputs("device-finder needs a display\n", stderr);
        return 1;
    }
    if (!kvn_read_env({.log_variable = "KVN_DEVICE_FINDER_LOG_FILE", .setup = dialog_setup}))
        return 1;
    app_end_on_signal([] {
        if (quick_scan_top)
            clv_quick_scan_exit(clv_quick_scan_top_get_quick_scan_win(quick_scan_top), false);
        misc_destroy();
    });
    kvn_env_cfg_open("DEVICE_FINDER_CFG_FILE", LOCK_MODE_NONE);
    drx_init("KVN_DEVICE_FINDER");
    clv_device_finder_set_quick_scan(open_quick_scan);
    clv_device_finder_run_standalone();
    if (quick_scan_top) { // it may have pages that are not saved yet
        on_signal(quick_scan_top, "destroy", [] { misc_destroy(); });
        kvn_gtk_main();
    }
    widgets_end();
    kvn_env_deinit();
    drx_de_init();
    kvn_env_free();
    return 0;
}
