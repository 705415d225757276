#pragma once

#include "finalize/finalize_err.h"
#include "platform/file_lock.h"

#include <map>
#include <string>

// Several accounts may share a home. Each job is finalized by the one that asked for it, with the rights of
// that one: into its private folders, and with whatever the job's naming script may run.

// Who has asked. Ours is only what we own: else anybody could have a colleague run his job.
std::string finalize_account_of(const std::string &request_file);
bool finalize_is_ours(const std::string &request_file);

// One program of each account works at its jobs, as long as it holds this lock.
std::string finalize_queue_lock(const std::string &account);
bool finalize_works(const std::string &account);

// The job waits for a colleague whose programs have all ended: whoever may open it may ask for it anew. His
// next one does not begin with it while `turn` is held.
bool finalize_is_left(const std::string &job_id, file_lock &turn);
bool finalize_is_left(const std::string &job_id);
// Such jobs get FINALIZE_STATUS_WAIT.
void finalize_find_left(std::map<std::string, finalize_status> &jobs);
