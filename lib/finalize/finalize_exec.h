#pragma once

#include "finalize/finalize_control.h"
#include "finalize/finalize_err.h"

#include <string>

// Executes the command file of a job (finalize_cmd_file.h), whatever happens on the way. Run again after a
// crash, a power failure, a pause or an error, it goes on behind the last command whose results are on the
// disk. No page leaves the capture directory before what was made of it is there.
//
// It runs on the caller's thread, one job at a time on each, and never touches a window. Everything about the
// job is in <capture>/log/exec.log.

struct finalize_exec_result {
    int code = 0;                                   // a finalize_err
    finalize_status status = FINALIZE_STATUS_ERROR; // _READY, _DELETED, _FINALIZED_DELETED or _ERROR
};

// The job of a request, "<finalize directory>/<job id>.finalize-job".
//
// After FINALIZE_STOPPED and FINALIZE_ERR_PAGES_CHANGED the command file is gone, and the next start
// generates a new one. After any other code but 0 it stays, and the next start goes on with it.
//
// `error_collection`: a program that fails is noted at its page, and the job goes on to its end.
finalize_exec_result finalize_exec_job_file(const std::string &job_id, const finalize_control &control = {},
                                            bool error_collection = false);

// The job had ended when its last run was cut off, and only its marker does not say so yet. The generator
// asks this first, and then has nothing to do: finalize_exec_job_file gives the result.
bool finalize_exec_has_ended(const std::string &job_id);
