#pragma once

#include "finalize/finalize_job_request.h"

#include <functional>

// What clv_finalize_job.h asks the user, in dialogs above the active window. `requested`: a new request lies
// there.
void finalize_dialogs_init(std::function<void(const finalize_job_request &)> requested);
