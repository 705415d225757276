#pragma once

#include "config/kvn_cfg.h"
#include "dialog/clv_dialog.h"

#include <memory>

// A dialog around a settings form of a layout script. For the name "x" the script has an item "script-x", a
// variable "cfg-x" of type "kvn-cfg-t", and a form with the signals "signal-x-set-cfg", "signal-x-get-cfg"
// and "signal-x-changed". The form shows the settings whenever the dialog is shown.

GtkWidget *clv_dialog_cfg_new(const char *script, const char *name); // its buttons are the caller's
// With "Ok", which stores into the settings, and "Cancel".
GtkWidget *clv_dialog_new_from_cfg_script_data(const char *script, const char *name);
// Sends "signal-x<what>" to the form: "-set-cfg", "-get-cfg", "-default". With the message "renew", "-get-cfg"
// leaves what the user has changed. False: it could not do it, and has told the user why.
bool clv_dialog_cfg_send(GtkWidget *dialog, const char *what, const char *message = nullptr);
void clv_dialog_set_cfg_var(GtkWidget *dialog, std::shared_ptr<kvn_cfg> cfg);
void clv_dialog_set_cfg_file(GtkWidget *dialog, const char *path);
