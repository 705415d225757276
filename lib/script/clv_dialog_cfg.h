#pragma once

#include "config/kvn_cfg.h"
#include "dialog/clv_dialog.h"

#include <memory>

// A dialog around a settings form of a layout script. For the name "x" the script has an item "script-x", a
// variable "cfg-x" of type "kvn-cfg-t", and a form with the signals "signal-x-set-cfg", "signal-x-get-cfg"
// and "signal-x-changed". OK stores into the settings in memory; writing the file is the caller's.

GtkWidget *clv_dialog_new_from_cfg_script_data(const char *script, const char *name);
GtkWidget *clv_dialog_new_from_cfg_script_file(const char *path, const char *name);
void clv_dialog_set_cfg_var(GtkWidget *dialog, std::shared_ptr<kvn_cfg> cfg);
void clv_dialog_set_cfg_file(GtkWidget *dialog, const char *path);
