#pragma once

#include <string>

// Whether a job can be finalized, asked before it has a page. What is wrong comes back as a sentence for the
// user; empty: nothing.

std::string job_check_name(const std::string &name);     // as the user types it
std::string job_tell_name(const std::string &name);      // what to know of one that he has typed
std::string job_check_folder(const std::string &folder); // for its pages or for its finished files
// By the naming script in the directory, with the values of the job that lie beside it.
std::string job_check_files(const std::string &directory);
