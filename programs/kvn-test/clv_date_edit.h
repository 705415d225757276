#pragma once

#include "dialog/clv_dialog.h"

// The "Date String Edit" dialog: the name, help text, variable and format of a function that gives a date.
// Nothing reads them yet.

GType clv_date_edit_get_type();

GtkWidget *clv_date_edit_new();
