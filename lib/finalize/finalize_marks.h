#pragma once

#include <string>

// The marks of finished files (finalize_maker.h) whose disks keep no attributes: the home has them, for all
// of its jobs. Another home does not know them.

// `name`: the file's, now or soon.
void finalize_marks_put(const std::string &file, const std::string &name, const std::string &text);
std::string finalize_marks_get(const std::string &file); // empty: none

// Forgets those of directories that somebody has removed.
void finalize_marks_tidy();
