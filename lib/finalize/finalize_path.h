#pragma once

#include <string>

// Whether a directory may be one that finalize writes to and empties. 0; FINALIZE_ERR_PATH for what is no
// whole path, such as "scans" or "D:/scans", and for "/"; FINALIZE_ERR_SYSTEM_PATH for the user's home
// directory and those that hold it.
int finalize_check_finalize_path(const char *path);

// The second path lies in the first, or is the same, however they are written.
bool finalize_path_holds(const std::string &directory, const std::string &path);

// Whether finalize may empty this directory for a job. It also must have nothing to do with the directory
// that the job's pages lie in.
int finalize_check_empty_path(const std::string &path, const std::string &capture_path);

// Longer than other systems can read.
bool finalize_path_too_long(const std::string &path);
