#pragma once

#include "dialog/widget_class.h"

// Which groups hold which right: a row for each right, a check box for each group. `changed` is called
// after each change.

GtkWidget *clv_modes_new(std::function<void()> changed);
// `shipped` (may be null) adds the rights of a newer release. False: the list cannot be read, and the table
// is empty.
bool clv_modes_set_files(GtkWidget *modes, const char *shipped, const char *file);
bool clv_modes_write_modes(GtkWidget *modes); // false: they were not, and the user knows why
