#pragma once

#include "dialog/clv_dialog.h"
#include "scanner/kvn_scanner_cfg.h"

// The scanners that this user knows: one is chosen, others are added, changed and removed. Extended, the
// dialog also looks for scanners on the network, and wakes, updates and switches them off.
//
//     GtkWidget *finder = clv_device_finder_new();
//     if (clv_dialog_run_with_toplevel(finder, parent, false) == 0 && clv_device_finder_if_changed(finder))
//         ... clv_device_finder_get_id(finder) ...
//     gtk_widget_destroy(finder);

GType clv_device_finder_get_type();

GtkWidget *clv_device_finder_new();
// For finders made from now on: extended, and there is nobody to choose a scanner for. Without it they are
// extended by DEBUG_EXTENDED_FINDER.
void clv_device_finder_set_standalone(bool on);
void clv_device_finder_run_standalone(); // such a one, until it is closed
// What "Quick_scan" opens in extended finders: the window in which this program scans without a job, now with
// this scanner. Without it the program "quickscan" starts.
void clv_device_finder_set_quick_scan(std::function<GtkWidget *(const kvn_scanner_cfg &scanner)> open);

bool clv_device_finder_if_changed(GtkWidget *finder); // the user has chosen a scanner
std::string clv_device_finder_get_id(GtkWidget *finder);
kvn_scanner_cfg clv_device_finder_get_scanner_cfg(GtkWidget *finder); // without an id: none was chosen
// The scanners for the quick selection; then "signal-script-scanner-list-changed".
void clv_device_finder_save_scanner_list(GtkWidget *finder);

// Answers "signal-kvn-setup-scanner" for the scripts of this window. The finder stands above it, or above the
// window whose button has sent that.
void clv_device_finder_listen(GtkWidget *window);
