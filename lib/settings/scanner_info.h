#pragma once

#include "platform/worker.h"

#include <gtk/gtk.h>

#include <string>

// Writes all that a scanner says about itself into `path`, and shows that in a window of its own. `done`
// comes before that, or before the user is told why there is nothing to see.
void scanner_info_show(worker &background, GtkWidget *parent, const std::string &path,
                       const std::string &host, const std::string &proxy,
                       const std::function<void()> &done = {});
