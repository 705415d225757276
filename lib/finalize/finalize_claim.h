#pragma once

#include "finalize/finalize_job_request.h"

#include <filesystem>
#include <optional>
#include <string>

// Whose a finished file is, its mark tells (finalize_maker.h). It has none while a program makes it: for so
// long a claim lies beside it, a hidden file with the job that has taken the name. When that job is killed
// the claim stays, since the job goes on, and finds what it had begun as it was.

enum finalize_claimed {
    CLAIM_NEW,
    CLAIM_RETURNED, // the same; what a job that is there no more had put aside has the name again
    CLAIM_AGAIN,    // this very job has it from an earlier run: what lies there without a mark is its own
    CLAIM_ANOTHERS
};

std::string finalize_claim_file(const std::string &file);
finalize_claimed finalize_claim(const std::string &file, const finalize_job_request &job,
                                const std::string &command_file);
// When the job of this command file took the name. None: it has not.
std::optional<std::filesystem::file_time_type> finalize_claimed_at(const std::string &file,
                                                                   const std::string &command_file);
// Does nothing to a claim of another command file.
void finalize_release(const std::string &file, const std::string &command_file);

// The name of the job other than this one that makes the file; "?" where it has none. Empty: nobody does.
std::string finalize_claimed_by(const std::string &file, const finalize_job_request &job,
                                const std::string &command_file);
