#pragma once

#include "job/job_files.h"
#include "job/job_place.h"

#include <string>

// The jobs on disk. A job is its capture directory, with the pages, and in its "job/<template>" the files
// that say how they are named; a pointer file in the jobs directory makes it known. That comes last when a
// job is made and goes first when it ends: whatever happens, each job that is listed is whole.
//
// What goes wrong comes back as a sentence for the user; empty: nothing.

struct job_record {
    std::string name, info;                             // as the user called it, and his remark
    std::string template_id, template_name;             // what it was made from
    std::string user;                                   // who is logged in
    bool has_job_index = false, has_page_index = false; // forms with values of its own
};

// The folder of "default" when there is none of that id.
std::string clv_job_get_template_path(const std::string &template_id);

// The files must have their naming script already. `capture_top`: where pages are captured.
std::string job_store_create(const job_files &files, const job_record &record, const std::string &capture_top,
                             job_place &made);
// What was changed of an open job.
std::string job_store_save(const job_files &files, const job_record &record, const job_place &job);
// As a template of that name, in place of an older one.
std::string job_store_save_template(const job_files &files, const job_record &record,
                                    const std::string &name);
// The user's own one makes room for one that comes with the programs. Its new name; empty: it cannot be
// moved.
std::string job_store_rename_template(const std::string &name);
// No two files of a job may come from, or go to, the same folder.
bool job_store_same_directory(const std::string &one, const std::string &other);

// The next start opens none: the user is done with the last one.
void job_store_forget_last();
