#pragma once

#include "naming/name_script.h"

// What is known of a page, into the variables of the job's naming script. `log`: the job's own; null: none.

// Its info file, what the operators entered for it and wrote at it, and where its files lie. 0, or
// FINALIZE_ERR_INFO_FILE.
int finalize_misc_read_info_and_index_file(name_script *script, const char *job_id, const char *image,
                                           clv_log *log);

// What kvn-convert wrote about it, in "<work directory>/info/<image>.custom-info"; the work directory is the
// script's variable "capture_path_tmp". 0; 1: no such file; FINALIZE_ERR_INFO_FILE: no script or page.
int finalize_misc_read_custom_info(name_script *script, const char *image, clv_log *log);
// Only the values "<prefix>_...", into the variables "shipyard_...", which are cleared first.
int finalize_misc_read_custom_info_with_prefix(name_script *script, const char *image, const char *prefix,
                                               clv_log *log);
