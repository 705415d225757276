#pragma once

#include <string>

// A job's capture directory holds the job's files once for every template that it was edited with, in
// "job/<template>". The settings file "job/job-dir-info" names the active one.

// "default" when the file names none; empty when there is no such file.
std::string kvn_cfg_get_active_template(const char *job_directory);
int kvn_cfg_set_active_template(const char *job_directory, const char *name); // 0, or 108: not stored

// The directory of the active template's files, or the file of that name in it; empty when there is none.
std::string kvn_cfg_gen_job_files_path(const char *job_directory, const char *name = nullptr);

// The job's naming script, in the active template; and the list of its images.
std::string kvn_gen_num_script_path(const char *job_directory);
std::string kvn_gen_file_list_path(const char *job_directory);
