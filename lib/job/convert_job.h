#pragma once

#include <string>

// Jobs and templates of version 4 were single files of keys, with everything else beside them. They become
// jobs and templates as they are now; the old ones stay, marked as converted once the new one is whole. What
// happens is printed.

struct convert_job_options {
    bool ignore_converted = false; // converts those that are marked too, and marks none
};

// By the job's old pointer file, "*.drx-kvn-job". 0: there is a new one beside it, now or before; else -1.
int convert_job(const std::string &path, const convert_job_options &options = {});
std::string convert_job_new_file(const std::string &path); // "*.kvn-job"

// All old jobs and templates of this home, with the settings and the scanners. One that fails holds up none
// of the others. 1: the directories are not known.
int convert_all_jobs(const convert_job_options &options = {});
