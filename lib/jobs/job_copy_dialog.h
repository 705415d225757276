#pragma once

#include "job/job_place.h"

#include <gtk/gtk.h>

// Jobs travel to other machines and back, in a window that shows how far that is and can stop it. A failure
// is told there. Of what was stopped or failed, nothing is left, and the answer is false.
bool job_copy_export(GtkWidget *parent, const job_place &job, const std::string &directory);
bool job_copy_import(GtkWidget *parent, const std::string &source, const std::string &capture_top,
                     job_place &made);
