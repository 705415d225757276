#pragma once

#include "dialog/clv_top.h"
#include "quickscan/pad_list.h"
#include "scanner/kvn_scanner_cfg.h"

#include <functional>

// Quick scan: what one scanner sees shows in a grid of one to four views and becomes files under names that
// the user gives, without any job. A program of its own, or a window of the main program, which then takes
// the pages into its job.
//
//     GtkWidget *top = clv_quick_scan_top_new(true);
//     GtkWidget *quick_scan = clv_quick_scan_top_get_quick_scan_win(top);
//     clv_quick_scan_set_scanner(quick_scan, scanner);
//     clv_quick_scan_set_capture_path(quick_scan, directory);
//     gtk_widget_show(top);
//     clv_quick_scan_setup(quick_scan);
//
// Its commands are the signals "signal-pad-...": clv_quick_scan_commands.cpp.

GtkWidget *clv_quick_scan_top_new(bool is_standalone); // asks before it closes
GtkWidget *clv_quick_scan_top_get_quick_scan_win(GtkWidget *top);

GType clv_quick_scan_get_type();
#define CLV_IS_QUICK_SCAN(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_quick_scan_get_type())

void clv_quick_scan_set_scanner(GtkWidget *quick_scan, const kvn_scanner_cfg &scanner); // no host: none yet
void clv_quick_scan_set_capture_path(GtkWidget *quick_scan,
                                     const std::string &path); // else it has a folder of its own
// The views that there are at least. The scanner's settings may need more: for back sides and halves.
void clv_quick_scan_set_displays(GtkWidget *quick_scan, int columns, int rows);
void clv_quick_scan_set_hotkey_file(GtkWidget *quick_scan, const std::string &file); // "": the session's
// Buttons, by clv_scan_ctrl_flags. With that for batches, pages are named by the time and all files stay.
void clv_quick_scan_set_scan_ctrl_flag(GtkWidget *quick_scan, bool on, unsigned bits);
// What "signal-pad-setup-scanner" carries, to go on with another scanner: refused while one scans.
std::string clv_quick_scan_message_of(const kvn_scanner_cfg &scanner);
// Connects to the scanner and brings back the session's settings. The windows wait.
void clv_quick_scan_setup(GtkWidget *quick_scan);

// False: the user stays. Where nobody is asked, pages that are not saved become files.
bool clv_quick_scan_exit(GtkWidget *quick_scan, bool asks);

// ---- for the main program ----

// Its set of settings is in SLOT_QUICK_SCAN.
GtkWidget *clv_quick_scan_get_status_win(GtkWidget *quick_scan);
bool clv_quick_scan_may_lose_pages(GtkWidget *quick_scan); // asks when there are some that are not saved
void clv_quick_scan_lose_pages(GtkWidget *quick_scan);     // then; else the next window has them again
const pad_list &clv_quick_scan_get_img_list(GtkWidget *quick_scan);
// `take` gets them on a thread, while the windows wait, and says how many of the first ones are in good hands
// now: those leave. How many stay.
size_t clv_quick_scan_give_images(GtkWidget *quick_scan,
                                  const std::function<size_t(const pad_list &pages)> &take);
