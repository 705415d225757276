#pragma once

#include "dialog/widget_class.h"
#include "parameters/drx_par.h"

// An item of a tool bar for a setting that is changed all day: a button for every value that the scanner
// offers, the present one pressed. Where a value has settings of its own, its button also opens them in a
// small window.

GtkWidget *clv_par_tool_new(const char *setting); // null: there are no buttons for this one
void clv_par_tool_set_drx_par(GtkWidget *tool, std::shared_ptr<drx_par> par); // null: none; hides it
