#include "finalize/finalize_exec.h"

#include "config/kvn_cfg.h"
#include "config/kvn_version.h"
#include "finalize/finalize_exec_run.h"
#include "finalize/finalize_hidden.h"
#include "finalize/finalize_maker.h"
#include "finalize/finalize_marker.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "platform/replace_file.h"
#include "platform/sync_files.h"

#include <cerrno>
#include <cstring>
#include <filesystem>

namespace
{

// Written into the request when the job has ended, before its command file goes: a run that is cut off behind
// this is not repeated.
constexpr char ENDED[] = "FinalizeJob.Ended";                         // the finalize_status
constexpr char ENDED_CAPTURE_PATH[] = "FinalizeJob.EndedCapturePath"; // to be removed; empty: it stays
constexpr char ENDED_WORK_PATH[] = "FinalizeJob.EndedWorkPath";       // copies of pages, and logs

finalize_exec_result failed(int code) { return {code, FINALIZE_STATUS_ERROR}; }

std::shared_ptr<kvn_cfg> open_request(const std::string &request_file)
{
    auto request = kvn_cfg_open(request_file.c_str(), LOCK_MODE_NONE);
    return request && !request->read_error ? request : nullptr;
}

std::string logged_command_file(const std::string &capture_path)
{
    return gen_path({capture_path, "log", FINALIZE_JOB_FILE});
}

// The command file goes to the job's logs. Its position goes last: without it, all would be done again.
void put_away_command_file(const std::string &capture_path)
{
    const std::string file = gen_path({capture_path, FINALIZE_JOB_FILE});
    if (clv_exists(file.c_str()))
        rename(file.c_str(), logged_command_file(capture_path).c_str());
    finalize_remove_pos(file);
}

// What is left of a directory, in another place, on the disk.
bool copy_tree(const std::string &from, const std::string &to)
{
    std::vector<std::string> copies;
    const replace_unsynced together;
    for (const std::string &file : dir_list_rec(from.c_str())) {
        const std::string copy = gen_path({to, file});
        if (cre_dir(nullptr, clv_split_path_file(copy).directory.c_str()) != CRE_DIR_OK ||
            clv_copy_file(gen_path({from, file}).c_str(), copy.c_str()) != 0) {
            LogPrint(LOG_TIME, "%s: ERROR >%s< %s\n", __func__, copy.c_str(), strerror(errno));
            return false;
        }
        copies.push_back(copy);
    }
    return sync_files(copies);
}

// The logs are for the user.
void remove_copies(const std::string &work_directory)
{
    for (const std::string &name : dir_list(work_directory.c_str()))
        if (name != "log") {
            std::error_code stays; // until the list is cleared
            std::filesystem::remove_all(gen_path({work_directory, name}), stays);
        }
}

// What remains to be done for a job that has ended. It may be cut off and done again.
finalize_exec_result tidy(kvn_cfg &request, const std::string &capture_path)
{
    const auto status = static_cast<finalize_status>(kvn_cfg_id_get_int(request.root, ENDED, 0));
    const std::string directory = kvn_cfg_id_get_str(request.root, ENDED_CAPTURE_PATH, "");
    if (const std::string work = kvn_cfg_id_get_str(request.root, ENDED_WORK_PATH, ""); !work.empty())
        remove_copies(work);
    if (directory.empty()) {
        put_away_command_file(capture_path);
    } else if (directory == capture_path) {
        std::error_code error;
        std::filesystem::remove_all(directory, error);
        if (error)
            LogPrint(LOG_TIME, "%s: ERROR >%s< %s\n", __func__, directory.c_str(), error.message().c_str());
    }
    return {0, status};
}

bool has_ended(kvn_cfg &request) { return kvn_cfg_search_item(request.root, ENDED) != nullptr; }

} // namespace

bool finalize_exec_has_ended(const std::string &job_id)
{
    auto request = !job_id.empty() ? open_request(finalize_marker_file(job_id, MARKER_JOB)) : nullptr;
    return request && has_ended(*request);
}

finalize_exec_result finalize_exec_job_file(const std::string &job_id, const finalize_control &control,
                                            bool error_collection)
{
    const std::string request_file = finalize_marker_file(job_id, MARKER_JOB);
    finalize_job_request job;
    int error = job_id.empty() ? FINALIZE_ERR_NO_JOB_ID : finalize_request_read(request_file, job_id, job);
    auto request = error ? nullptr : open_request(request_file);
    if (!request) {
        LogPrint(LOG_TIME, "%s: ERROR request >%s<\n", __func__, request_file.c_str());
        return failed(error ? error : FINALIZE_ERR_OPEN_REQUEST);
    }
    job.earlier = finalize_own_requests(job.capture_path);
    if (has_ended(*request))
        return tidy(*request, job.capture_path);
    if (!clv_is_dir(job.capture_path.c_str())) // a disk that is not there
        return failed(FINALIZE_ERR_INVALID_CAPTURE_PATH);
    if (cre_dir(job.capture_path.c_str(), "log") != CRE_DIR_OK)
        return failed(FINALIZE_ERR_LOG_DIR);
    auto log = clv_log_open(gen_path({job.capture_path, "log", "exec.log"}).c_str(), KVN_VERSION,
                            CLV_LOG_TIME | CLV_LOG_HEADER);
    if (!log)
        return failed(FINALIZE_ERR_OPEN_LOG);

    if (!finalize_put_back(job_id, job.capture_path)) {
        clv_log_print(*log, "ERROR(%d): a program of the last run does not end\n",
                      FINALIZE_ERR_PROCESS_STATE);
        return failed(FINALIZE_ERR_PROCESS_STATE);
    }
    finalize_exec_run run(job, error_collection, control, *log);
    error = run.perform();
    run.log_free_space("End");
    if (error) {
        clv_log_print(*log, "ERROR(%d) %s\n", error, finalize_err_str(error));
        clv_log_print(*log, "finalize_exec_error_exit_position %d\n", run.position());
        if (error == FINALIZE_STOPPED || error == FINALIZE_ERR_PAGES_CHANGED)
            finalize_give_up(job_id, job.capture_path, logged_command_file(job.capture_path));
        return failed(error);
    }
    clv_log_puts(*log, "Ready\n");
    clv_log_print(*log, "finalize_exec_exit_position %d\n", run.position());
    log = nullptr;

    // Once its pages have gone, a job has ended, whatever becomes of its logs: asked for anew, it would miss
    // them. Logs that cannot be kept elsewhere stay where they are.
    bool gives_up_capture = run.gives_up_capture();
    if (gives_up_capture && !run.logs_to().empty() && !copy_tree(job.capture_path, run.logs_to())) {
        if (!run.gives_up_pages())
            return failed(FINALIZE_ERR_COPY);
        gives_up_capture = false;
    }
    kvn_cfg_id_set_int(request->root, ENDED, run.status());
    kvn_cfg_id_set_str(request->root, ENDED_CAPTURE_PATH, gives_up_capture ? job.capture_path.c_str() : "");
    kvn_cfg_id_set_str(request->root, ENDED_WORK_PATH, run.work_directory().c_str());
    // On a full disk the files that were made still count: a run that is cut off from here on is repeated,
    // and finds all done. Pages that are to go stay, since they could not be.
    if (kvn_cfg_write(*request) != 0) {
        if (run.gives_up_pages())
            return {0, run.status()};
        if (gives_up_capture)
            return failed(FINALIZE_ERR_WRITE_FILE);
    }
    return tidy(*request, job.capture_path);
}
