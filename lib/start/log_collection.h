#pragma once

#include <string>

// The support bundle: one text file of the process log, the one before it, the crash dump, the settings of
// the open job and the logs of failed finalize jobs, each behind a header line. Passwords are taken out. What
// is not there leaves its header alone.
//
// `job_capture_path` is null when no job is open; without a `note` the last line tells that the user saved
// it. 0, or the errno of what kept it from being written: an older bundle of that name is then still whole.
// EEXIST: that is the log.
int log_collection_write(const char *log_file, const char *target, const char *job_capture_path,
                         const char *note);

// Only the log, and as "<target>.old" the one before it. The same results.
int log_save(const std::string &log_file, const std::string &target);
