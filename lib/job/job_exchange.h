#pragma once

#include "job/job_place.h"

#include <functional>
#include <stop_token>
#include <string>

// Jobs on their way to other machines, as folders. What goes wrong comes back as a sentence for the user;
// empty: nothing.

struct job_copy {
    std::stop_token stop = {};
    std::function<void(int percent)> progress = {};
};
// Into DIRECTORY/<workstation>/<id>; where that is another's, into <id>.2 and so on.
std::string job_export(const job_place &job, const std::string &directory, const job_copy &copy = {});
std::string job_import(const std::string &source, const std::string &capture_top, job_place &made,
                       const job_copy &copy = {});
