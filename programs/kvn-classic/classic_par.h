#pragma once

#include "classic_job.h"

#include "parameters/drx_par.h"

#include <functional>
#include <stop_token>

// What the program asks the scanner of a job, outside of scans. Each takes a while: it belongs on a worker.

struct classic_par {
    int error = 0; // a status code; else the scanner did not answer
    std::shared_ptr<drx_par> par = nullptr;
    int preview_scale = 0; // for the job
};

// The scanner gets the job's settings (not if the scanner `keeps` its own), and tells all that it has now,
// made fit for this program. `status` hears the codes of the steps.
classic_par dlg_par_init(const classic_job &job, bool keeps, const std::function<void(unsigned code)> &status,
                         const std::stop_token &stop);
