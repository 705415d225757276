#pragma once

#include <functional>

// What clv_finalize_job.h asks the user, in dialogs above the active window. `requested`: a new request lies
// there.
void finalize_dialogs_init(std::function<void()> requested);
