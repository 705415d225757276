#pragma once

#include "dialog/widget_class.h"

#include <string>

// A look into a job's page list, for support: a row for each of its slots, with its links and flags, and
// whether the page's files are there.

GType clv_file_list_get_type();
GtkWidget *clv_file_list_new();

// A "file-list"; or the "file-list-trace" beside one, from which the list is made anew as "file-list.tmp".
void clv_file_list_set_list(GtkWidget *window, const std::string &path);
