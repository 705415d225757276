#pragma once

#include "dialog/widget_class.h"
#include "parameters/drx_par.h"

// The rows of buttons above the main window, quick scan and the scan tool: one to scan, one for the images,
// one for the program. Each button sends a signal. Bits say which of them are shown.

enum clv_ctrl_bar { CTRL_SCAN = 1, CTRL_IMG = 2, CTRL_KVN = 3 };
enum clv_scan_ctrl_flags : unsigned {
    SCAN_CTRL_SINGLE = 0x1,
    SCAN_CTRL_BATCH = 0x2,
    SCAN_CTRL_MODE = 0x4, // the setting "scanmode"
    SCAN_CTRL_STOP = 0x8,
    SCAN_CTRL_QUICK_SCAN = 0x10,
    SCAN_CTRL_SCAN_TOOL = 0x20,
    SCAN_CTRL_RESCAN = 0x40,
    SCAN_CTRL_SHOW_KVN = 0x80,
    SCAN_CTRL_SCAN_STOP = 0x800,
};
enum clv_img_ctrl_flags : unsigned {
    IMG_CTRL_INSERT = 0x1,
    IMG_CTRL_REPLACE = 0x2,
    IMG_CTRL_DELETE = 0x4,
    IMG_CTRL_INSERT_DELETED = 0x8,
    IMG_CTRL_SAVE = 0x10,
    IMG_CTRL_WINDOW_COUNT = 0x40,
};
enum clv_kvn_ctrl_flags : unsigned {
    KVN_CTRL_JOB = 0x1,
    KVN_CTRL_HELP = 0x2,
    KVN_CTRL_EXIT = 0x4,
    KVN_CTRL_SETTINGS = 0x8,
    KVN_CTRL_FINALIZE = 0x10,
    KVN_CTRL_HOTKEY = 0x40,
    KVN_CTRL_TEMPLATE = 0x100,
    KVN_CTRL_QUICK_JOB = 0x200, // and the template for it
    KVN_CTRL_JOB_SELECT = 0x400,
};
// Whose signals the buttons send.
enum clv_ctrl_app {
    CTRL_APP_MAIN = 0,
    CTRL_APP_PAD = 1,       // quick scan, opened by the main window
    CTRL_APP_PAD_ALONE = 2, // quick scan as a program
};

// All three in a row; only the one for the program is visible at first.
GType clv_ctrl_get_type();
GtkWidget *clv_ctrl_new();
void clv_ctrl_set_flags(GtkWidget *ctrl, int bar, bool on, unsigned bits); // another bar: nothing
void clv_ctrl_set_ctrl_visible(GtkWidget *ctrl, int bar, bool visible);
void clv_ctrl_set_app(GtkWidget *ctrl, int app);
void clv_ctrl_set_scan_active(GtkWidget *ctrl, bool on); // the settings of a scan that runs stay as they are

// ---- each for itself ----

// Follows the settings that layout scripts share: those of the main window, or of quick scan.
GType clv_scan_ctrl_get_type();
GtkWidget *clv_scan_ctrl_new(unsigned flags);
void clv_scan_ctrl_set_flags(GtkWidget *bar, bool on, unsigned bits);
void clv_scan_ctrl_set_app(GtkWidget *bar, int app);
void clv_scan_ctrl_set_scan_active(GtkWidget *bar, bool on);

GType clv_img_ctrl_get_type();
GtkWidget *clv_img_ctrl_new(unsigned flags);
void clv_img_ctrl_set_flags(GtkWidget *bar, bool on, unsigned bits);

GType clv_kvn_ctrl_get_type();
GtkWidget *clv_kvn_ctrl_new(unsigned flags);
void clv_kvn_ctrl_set_flags(GtkWidget *bar, bool on, unsigned bits);
void clv_kvn_ctrl_set_app(GtkWidget *bar, int app);
