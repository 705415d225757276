#pragma once

#include "finalize/finalize_job_request.h"

#include <chrono>
#include <string>
#include <vector>

// Whose a finished file is. What finalize makes carries a mark with the job's name: an extended attribute,
// which goes where the file goes, and outlives the job, its home and any kill. On disks that keep none, the
// home remembers it (finalize_marks.h). Once somebody has changed the file, the mark counts no more. A file
// without one is nobody's that we know. The file of a page may be a folder, such as that of its tiles. A job
// that has got another name knows its files by its requests.

enum finalize_maker {
    MAKER_UNKNOWN,
    MAKER_THIS,  // this very request, perhaps in a run that was killed
    MAKER_NAMED, // another request for a job of this name
    MAKER_ANOTHER
};

// `name`: the one that it gets next; empty: it keeps its own.
void finalize_mark(const std::string &file, const finalize_job_request &job, const std::string &name = {});
// The copy is as old as the file. When it takes the file's place again, `job` has not lost what was its own.
void finalize_mark_copy(const std::string &file, const std::string &copy, const finalize_job_request &job);
finalize_maker finalize_maker_of(const std::string &file, const finalize_job_request &job);
std::string finalize_maker_name(const std::string &file); // the job's; empty: unknown

// The first finished file of any job in a directory or below it. Empty: none.
std::string finalize_finished_in(const std::string &directory);

// What lies in a directory and below it.
struct finalize_found {
    std::vector<std::string> earlier; // made by earlier jobs of this name
    bool has_unknown = false;         // also files that may be anybody's
    bool is_complete = true;          // false: that would have taken too long
};
finalize_found
finalize_find(const std::string &directory, const finalize_job_request &job,
              std::chrono::steady_clock::time_point until = std::chrono::steady_clock::time_point::max());

// What the job names as its finished files, of its last request. Its commands may write others besides, such
// as a register that all jobs add to: those are no job's own.
std::vector<std::string> finalize_own_files(const std::string &capture_path);
// The requests for this job, which its removal file begins with.
std::vector<std::string> finalize_own_requests(const std::string &capture_path);
std::string finalize_removal_head(const finalize_job_request &job);
// The commands that remove what the last run has made: a file in the job's capture directory.
std::string finalize_removal_file(const std::string &capture_path);
