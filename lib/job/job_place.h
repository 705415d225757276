#pragma once

#include <string>
#include <utility>
#include <vector>

// Where the jobs are. A job is its capture directory; a pointer file in the jobs directory makes it known.

struct job_place {
    std::string id;
    std::string pointer; // <jobs>/<id>.kvn-job
    std::string capture;
};
inline constexpr char JOB_POINTER[] = ".kvn-job";

std::string kvn_job_split_job_id(const std::string &pointer);
// No capture: it cannot be read. A job whose drive or home has another name today is followed.
job_place job_place_of(const std::string &pointer);

// ---- for who makes jobs, and lists them ----

// With the release that makes jobs known there.
std::vector<std::pair<std::string, int>> job_place_directories();
bool job_place_is_known(const std::string &id);
// A capture directory of its own. Ids are times, and programs with other homes may capture on the same disk:
// what is there is another job. `id`: if it is free; empty: a new one. False: the disk takes none.
bool job_place_make(const std::string &capture_top, std::string id, job_place &made);
bool job_place_announce(const job_place &job); // writes its pointer file: from now on it is listed
