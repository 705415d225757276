#pragma once

#include "dialog/clv_dialog.h"

#include <string>

// The "Index Test" window shows the names that a job will give its first 20 pages, and warns when two files
// would have the same.

GType clv_index_test_get_type();

GtkWidget *clv_index_test_new();
void clv_index_test_set_path(GtkWidget *window, const std::string &directory); // with the job's "num-script"
