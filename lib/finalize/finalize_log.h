#pragma once

#include <cstdint>

// What of a job's exec.log is worth showing: after an error, the commands of the last page up to the error
// line; of a job without one, all (0 and 0).
struct finalize_log_range {
    int error = 0; // FINALIZE_ERR_PARSE: a damaged line
    int64_t start = 0, end = 0;
};
finalize_log_range finalize_parse_show_logfile(const char *path);
