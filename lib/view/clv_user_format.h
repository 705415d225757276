#pragma once

#include "config/named_texts.h"
#include "parameters/drx_par.h"

#include <gtk/gtk.h>

// The window in which a user draws the size of his documents, on a picture of all that the scanner sees. It
// can be kept under a name in the open job, for each kind of scanner apart.

// "signal-kvn-settings-user-format" opens it, or brings it to the front, with the settings of that bar
// (settings/clv_settings.h) and slot (script/script_module.h), if the bar can be used. There is one at a
// time.
void clv_user_format_listen(GtkWidget *settings, int slot);

GType clv_user_format_get_type();
#define CLV_IS_USER_FORMAT(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_user_format_get_type())
GtkWidget *clv_user_format_new();
// Scans at once, with the largest size, 300 dpi and no rotation. Until the window closes the set has these
// values, where nobody changes them.
void clv_user_format_set_drx_par(GtkWidget *window, std::shared_ptr<drx_par> par, int slot); // null: none

// The formats that the open job has for this scanner, as value strings of its settings.
named_texts clv_user_format_saved(const drx_par &par);
