#pragma once

#include "finalize/finalize_control.h"

// Makes the command file of a job (finalize_cmd_file.h) from its request "<job id>.finalize-job", its pages
// and its naming script, which prints most of the commands. A complete command file that is there already is
// kept: it is to be executed. Otherwise there is one when this returns 0, and none after any other
// finalize_err; no file of the job has been touched yet. What went wrong is in <capture>/log/create.log.
int finalize_create_job_file(const char *job_id, const finalize_control &control = {});
