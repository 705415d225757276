#pragma once

#include "job/image_files.h"

#include <string>

// The texts and the script by which finalize names the pages of a job and makes its files, built from all
// that the job's files say: output formats, paths, texts, functions and numbering.

// What the layout scripts of a job add, see jobs/index_script.h.
struct job_index_fields {
    clv_index_list job, page;          // the variables of its index forms,
    std::vector<std::string> built_in; // but for those that every job has
    clv_index_entry count_on;          // the function that gives a page its values from those of the last one
    format_options_code options_code = nullptr;
};

// All that the job may use in its names: what editors offer and check by.
clv_index_list job_names_get_list(const std::string &directory, const job_index_fields &fields);
// Writes "index-strings" and "num-script". Empty, or why not: a sentence for the user. Nothing else may be
// done with the job then.
std::string job_names_write(const std::string &directory, const job_index_fields &fields);
