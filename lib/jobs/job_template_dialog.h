#pragma once

#include "jobs/job_make.h"

#include <gtk/gtk.h>

// Asks for the name of the template that a copy of a job's files becomes. What else the user has typed is in
// them then. Empty: he has changed his mind, or been told what went wrong.
std::string job_template_ask_name(GtkWidget *parent, const job_files &copy, const std::string &name,
                                  const std::string &info);
std::string job_template_saved_text(const std::string &name); // tells the user
