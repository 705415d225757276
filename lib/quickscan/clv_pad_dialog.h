#pragma once

#include "scanner/kvn_scanner_cfg.h"

#include <gtk/gtk.h>

#include <optional>
#include <vector>

// The dialogs in which the user changes a session of quick scan (pad_session.h). Each runs above the window
// of `parent`, and "Ok" stores what he has typed.

// Where the pages are saved, and a name for the first one of each view that has some. False: cancelled.
bool clv_pad_dialog_save(GtkWidget *parent, const std::string &directory, const std::vector<bool> &views);
// All of it, and the scanner: the one that is used from now on. Nothing: cancelled.
std::optional<kvn_scanner_cfg> clv_pad_dialog_setup(GtkWidget *parent, const std::string &directory,
                                                    const kvn_scanner_cfg &scanner);
