#pragma once

#include "job/scan_sets.h"

#include <optional>
#include <string>
#include <vector>

// Where value strings of settings ("dpi:300+duplex:on", parameters/drx_par_str.h) are kept for later.

// ---- under a name, in the files of a job ----

enum saved_settings_kind { SETTINGS_OF_MAIN = 1, SETTINGS_OF_QUICK_SCAN = 2 };

int settings_misc_save_settings(const char *job, const char *name, const char *settings,
                                int kind); // 0, or 1: not stored
std::optional<std::string> settings_misc_load_settings(const char *job, const char *name,
                                                       int kind); // nothing: none
std::vector<std::string> settings_misc_names(const char *job, int kind);

// ---- in a file of their own, "*.drx-set-templ", which users carry from one place to another ----

// A file that cannot be written leaves the old one as it was: 1.
int settings_file_write(const char *path, const scan_set &set);
// Nothing: `is_read` tells whether there are no settings in it, or it cannot be read at all.
std::optional<scan_set> settings_file_read(const char *path, bool *is_read = nullptr);
