#include "finalize/finalize_marker.h"

#include "config/kvn_env.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "naming/name_path.h"
#include "platform/sync_files.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>

namespace
{

constexpr struct {
    const char *extension;
    finalize_status status; // in the order of finalize_marker, which is also the order of looking for them
} MARKER[MARKERS] = {
    {".finalize-new", FINALIZE_STATUS_RUNNING},
    {".finalize-job", FINALIZE_STATUS_RUNNING},
    {".finalize-pause", FINALIZE_STATUS_PAUSE},
    {".finalize-ready", FINALIZE_STATUS_READY},
    {".finalize-modified", FINALIZE_STATUS_MODIFIED},
    {".finalize-error", FINALIZE_STATUS_ERROR},
    {".finalize-deleted", FINALIZE_STATUS_DELETED},
    {".finalize-deleted2", FINALIZE_STATUS_FINALIZED_DELETED},
};

void remove_others(const std::string &job_id, finalize_marker kept)
{
    for (int marker = MARKER_JOB; marker < MARKERS; ++marker)
        if (marker != kept)
            clv_unlink(finalize_marker_file(job_id, static_cast<finalize_marker>(marker)).c_str());
}

} // namespace

std::string finalize_marker_file(const std::string &job_id, finalize_marker marker)
{
    return gen_path({KVN_ENV.path_drx_finalize, job_id + MARKER[marker].extension});
}

std::string finalize_request_file(const std::string &job_id)
{
    for (int marker = MARKER_NEW; marker < MARKERS; ++marker)
        if (std::string file = finalize_marker_file(job_id, static_cast<finalize_marker>(marker));
            clv_exists(file.c_str()))
            return file;
    return {};
}

std::vector<std::string> finalize_marker_jobs(finalize_marker marker)
{
    std::vector<std::pair<std::filesystem::file_time_type, std::string>> found;
    for (const std::string &name : dir_list(KVN_ENV.path_drx_finalize.c_str(), MARKER[marker].extension)) {
        std::string id = name.substr(0, name.size() - strlen(MARKER[marker].extension));
        std::error_code gone;
        if (finalize_job_id_valid(id))
            found.emplace_back(
                std::filesystem::last_write_time(gen_path({KVN_ENV.path_drx_finalize, name}), gone),
                std::move(id));
    }
    std::ranges::sort(found);
    std::vector<std::string> ids;
    for (auto &[time, id] : found)
        ids.push_back(std::move(id));
    return ids;
}

int finalize_marker_change(const std::string &job_id, finalize_marker from, finalize_marker to)
{
    const std::string path = finalize_marker_file(job_id, to);
    if (rename(finalize_marker_file(job_id, from).c_str(), path.c_str()) != 0) {
        LogPrint(LOG_TIME, "%s: ERROR >%s< %s\n", __func__, path.c_str(), strerror(errno));
        return -1;
    }
    sync_files({path});
    remove_others(job_id, to);
    return 0;
}

void finalize_marker_remove(const std::string &job_id) { remove_others(job_id, MARKERS); }

bool finalize_job_id_valid(const std::string &job_id)
{
    return !job_id.empty() && job_id[0] != '.' && job_id.find_first_of("/\\") == job_id.npos &&
           !name_path_invalid_at(job_id);
}

int finalize_active(const std::string &job_id)
{
    int active = 0;
    for (finalize_marker marker : {MARKER_NEW, MARKER_JOB, MARKER_PAUSE})
        active += clv_exists(finalize_marker_file(job_id, marker).c_str());
    return active;
}

finalize_status finalize_file_get_status(const std::string &path_without_marker)
{
    for (auto &marker : MARKER)
        if (clv_exists((path_without_marker + marker.extension).c_str()))
            return marker.status;
    return FINALIZE_STATUS_NONE;
}

finalize_status finalize_get_status(const std::string &job_id)
{
    return job_id.empty() ? FINALIZE_STATUS_NONE
                          : finalize_file_get_status(gen_path({KVN_ENV.path_drx_finalize, job_id}));
}

std::map<std::string, finalize_status> finalize_get_all_status()
{
    std::map<std::string, size_t> first; // the marker that is looked for first counts
    for (const std::string &name : dir_list(KVN_ENV.path_drx_finalize.c_str()))
        for (size_t marker = 0; marker < std::size(MARKER); ++marker)
            if (name.ends_with(MARKER[marker].extension)) {
                const std::string id = name.substr(0, name.size() - strlen(MARKER[marker].extension));
                const auto [at, is_new] = first.emplace(id, marker);
                at->second = std::min(at->second, marker);
            }
    std::map<std::string, finalize_status> all;
    for (const auto &[id, marker] : first)
        all.emplace(id, MARKER[marker].status);
    return all;
}

const char *finalize_get_status_str(int status)
{
    switch (status) {
    case FINALIZE_STATUS_WAIT: return lang_get_string("finalize", "Wait");
    case FINALIZE_STATUS_RUNNING: return lang_get_string("finalize", "Running");
    case FINALIZE_STATUS_READY: return lang_get_string("finalize", "Ready");
    case FINALIZE_STATUS_ERROR: return lang_get_string("finalize", "Error");
    case FINALIZE_STATUS_MODIFIED: return lang_get_string("finalize", "Modified");
    case FINALIZE_STATUS_PAUSE: return lang_get_string("finalize", "Pause");
    case FINALIZE_STATUS_DELETE: return lang_get_string("finalize", "Delete job");
    case FINALIZE_STATUS_ABORTED: return lang_get_string("finalize", "Aborted");
    case FINALIZE_STATUS_DELETED: return lang_get_string("finalize", "Deleted");
    case FINALIZE_STATUS_FINALIZED_DELETED: return lang_get_string("finalize", "Finalized/Deleted");
    default: return lang_get_string("finalize", "No");
    }
}
