#pragma once

#include "job/job_text.h"

#include <array>

// Where a job's files go, and the text file that it can write for every page.

enum job_path {
    JOB_TEXT_PATH,
    JOB_TEXT_FILE,
    JOB_TEXT_ENTRY, // what stands in it
    JOB_IMAGE_PATH,
    JOB_PATHS,
};

struct job_paths {
    job_paths(); // as a new job has them

    bool text_files = false;
    std::array<std::string, JOB_PATHS> text; // index strings
};

const job_text_field &job_paths_get_field(job_path path);

// From the job's file "index-strings", where the functions are kept.
job_paths job_paths_read_index_strings(kvn_cfg &index_strings);

// What is wrong with the text: a sentence for the user; empty: nothing.
std::string job_paths_check_error(const job_paths &paths, job_path path, const clv_index_list &list);

// Appends the functions that give finalize the paths and texts.
void job_paths_get_function_list(const job_paths &paths, clv_index_list &list);
