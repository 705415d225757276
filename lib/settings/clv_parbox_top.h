#pragma once

#include "settings/clv_parbox.h"

// The window "Scanner Settings" around a parameter box. Escape closes it.

enum clv_parbox_top_policy : unsigned {
    PARBOX_TOP_CLOSE_ON_FOCUS_OUT = 0x1, // as a menu does
    PARBOX_TOP_IGNORE_MODES = 0x2,       // whatever rights the user has
};

GType clv_parbox_top_get_type();
#define CLV_IS_PARBOX_TOP(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_parbox_top_get_type())

GtkWidget *clv_parbox_top_new(unsigned flags);           // clv_parbox_flags
GtkWidget *clv_parbox_top_get_parbox(GtkWidget *window); // for its flags, layout and columns
void clv_parbox_top_set(GtkWidget *window, std::shared_ptr<drx_par> par);
void clv_parbox_top_set_policy(GtkWidget *window, unsigned bits);
void clv_parbox_top_set_stop_focus_out(GtkWidget *window, bool stop); // while it has a dialog open
