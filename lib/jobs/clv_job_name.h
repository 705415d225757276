#pragma once

#include "job/job_files.h"
#include "job/job_place.h"

#include <gtk/gtk.h>

#include <string>

// A new job in one step: a name, Return, and it is ready to scan.

// Asks for the values of a new job: those of the job's index form and of its pages', from where its pages are
// numbered, and the folders. They go into the files. False: cancelled, or not stored, which the user was
// told. `is_new`: its counters have no number yet.
bool clv_job_name_ask(GtkWidget *parent, const char *title, const job_files &files,
                      const std::string &template_id, bool is_new = true);

// Makes a job from the template, after asking. 0; 1: cancelled, or failed, which the user was told. Without
// the dialog (the program's option) the job is called by its id. `direct`: nothing is asked either; the job
// is called as the template, and its files go into a folder of that name.
int clv_job_create_job_quick(GtkWidget *parent, const std::string &template_id, bool direct, job_place &made);
