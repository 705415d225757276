#pragma once

#include "masks/mask_file.h"

#include <gtk/gtk.h>

#include <functional>
#include <string>
#include <vector>

struct signal_command;

// What a window with tools does for its mask signals: "<prefix>-save-mask", "-restore-mask", "-remove-mask"
// and "-mask-changed", which a choice of masks sends.

struct mask_page {
    std::string mask; // of the tools that lie there now; empty: none
    // Nothing when the window shows another page by then.
    std::function<void(const std::string &mask, bool replace)> set;
};
struct mask_window {
    GtkWidget *widget;
    mask_typ typ;
    std::function<std::string()> job; // its directory; empty: none is open
    std::function<mask_page()> page;  // the one that the user works on
    std::function<void(const char *text)> tell_error;
};
std::vector<signal_command> mask_commands(const std::string &prefix, mask_window window);
