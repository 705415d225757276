#pragma once

#include "job/job_files.h"
#include "job/job_place.h"

// How every window and command makes a job: from the files of a template, with the values that the user has
// given. What goes wrong comes back as a sentence for him; empty: nothing.

// The texts and the script that name the job's pages, anew from all its files.
std::string job_make_names(const job_files &files);

// What the user has typed for the job as a whole: "job_name" and the other fields of its form.
using job_values = std::map<std::string, std::string>;
std::string job_make_set_values(const job_files &files, const job_values &values);

// The job's name is its value "job_name"; without one it is called by its id.
std::string job_make(const std::string &template_id, const job_values &values, job_place &made);
// The same in two steps, between which a dialog asks for the values.
std::string job_make_begin(job_files &files, const std::string &template_id);
std::string job_make_end(const job_files &files, job_place &made);
// What would keep the job from being finalized: asked by job_make_end, and before anything is used up for it.
std::string job_make_check(const job_files &files);
// Changes values of a job that is there: its name, for one.
std::string job_make_change(const job_place &job, const job_values &values);
std::string job_make_template(const job_place &job, const std::string &name);
// The same with files that a window has changed.
std::string job_make_save(const job_files &files, const job_place &job);
std::string job_make_save_template(const job_files &files, const std::string &name);
