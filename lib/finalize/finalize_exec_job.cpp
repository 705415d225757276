/*
 * Turns a job id into the path of its job marker file and passes that on to the request functions;
 * a null or empty id is answered here, with an error result or false.
 */
#include "finalize/finalize_exec.h"
#include "finalize/finalize_marker.h"
#include "foundation/log.h"

finalize_exec_result finalize_exec_job_file(const char *job_id, const finalize_control &control,
                                            bool error_collection)
{
    if (job_id && *job_id)
        return finalize_exec_request(finalize_marker_file(job_id, MARKER_JOB), control, error_collection);
    LogPrint(LOG_TIME, "%s: ERROR(1): no job id\n", __func__);
    return {FINALIZE_ERR_NO_JOB_ID, FINALIZE_STATUS_ERROR};
}

bool finalize_exec_has_ended(const char *job_id)
{
    return job_id && *job_id && finalize_exec_request_has_ended(finalize_marker_file(job_id, MARKER_JOB));
}
