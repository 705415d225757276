#pragma once

#include "job/image_files.h"

// The options of an output format are rows of a layout script; what was chosen lies in the job's file
// "image-names-parameter". A row, and each entry of a combo, can have "code" for the naming script. No widget
// is needed for it: jobs are also made without a window.
std::string format_options_get_code(const image_files_entry &format, const std::string &job_path);
