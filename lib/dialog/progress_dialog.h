#pragma once

#include "dialog/widget_class.h"

#include <functional>
#include <stop_token>

// Work on a thread that the user waits for: he sees how far it is, and can cancel it. The window stays until
// the work has ended.
void progress_dialog_run(GtkWidget *parent, const char *title,
                         const std::function<void(const std::stop_token &stop,
                                                  const std::function<void(int percent)> &progress)> &work);
