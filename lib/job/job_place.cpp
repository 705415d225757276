#include "job/job_place.h"

#include "config/global_prop.h"
#include "config/job_id.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_cfg_whole.h"
#include "config/kvn_env.h"
#include "config/kvn_sym.h"
#include "config/kvn_version.h"
#include "config/moved_folder.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_sym_file.h"
#include "platform/share_with_group.h"
#include "scan/file_list.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <sys/stat.h>

namespace
{

std::string pointer_of(const std::string &id) { return gen_path({KVN_ENV.path_drx_jobs, id + JOB_POINTER}); }

// A job that was deleted stays so: one of its id would never be listed.
bool finalize_knows(const std::string &id)
{
    return std::ranges::any_of(dir_list(KVN_ENV.path_drx_finalize.c_str()),
                               [&](const std::string &name) { return name.starts_with(id + '.'); });
}

// The folder with the job has another name today, and so has the one for its finished files: else they would
// go to a disk of this computer, or nowhere. The pointer comes last: until it is right, this is done again.
void follow_job(const job_place &job, const std::string &here)
{
    const moved_folder folder(job.capture, here);
    const std::string index = kvn_cfg_gen_job_files_path(here.c_str(), "job-index");
    std::shared_ptr<kvn_cfg> cfg;
    if (!index.empty() && kvn_cfg_read_whole(index, cfg) == 0 && folder.follow(cfg->root) &&
        kvn_cfg_write_whole(*cfg, index) != 0)
        return;
    const auto pointer = kvn_sym_open(job.pointer.c_str(), LOCK_MODE_NONE);
    if (!pointer || pointer->error)
        return;
    kvn_sym_set(*pointer, SYM_PATH, "JOB_PATH", here.c_str());
    kvn_sym_write(*pointer);
}

// Somebody has copied the home and works in the copy: the pages must not stay in the old one, which he may
// soon delete. Those of a job that was worked on there since are the right ones.
bool is_copied_home(const job_place &job, const std::string &here)
{
    const std::string &home = KVN_ENV.home;
    const std::string in_home = here.starts_with(home + '/') ? here.substr(home.size()) : "";
    if (in_home.empty() || !job.capture.ends_with(in_home))
        return false;
    const std::string old_home = job.capture.substr(0, job.capture.size() - in_home.size());
    const auto changed = [](const std::string &capture) {
        std::error_code error; // then it is the earliest time
        return std::filesystem::last_write_time(kvn_gen_file_list_path(capture.c_str()), error);
    };
    return clv_exists(gen_path({old_home, "jobs", job.id + JOB_POINTER}).c_str()) &&
           changed(here) >= changed(job.capture);
}

// Where users with homes of their own capture in one folder, another's job can have this id.
bool is_same_owners(const std::string &one, const std::string &other)
{
    struct stat a, b;
    return stat(one.c_str(), &a) == 0 && stat(other.c_str(), &b) == 0 && a.st_uid == b.st_uid;
}

// Where a job's pages are today, if not where they were captured; else empty. A drive and a home can have
// moved.
std::string find_moved_job(const job_place &job)
{
    // A removable drive has one place for all.
    for (const std::string &top :
         {kvn_env_get_global_capture_path(), global_prop.portable ? "" : kvn_env_get("DEFAULT_IMAGE_PATH")}) {
        const std::string here = gen_path({top, job.id});
        if (top.empty() || here == job.capture || !clv_is_dir(here.c_str()))
            continue;
        if (global_prop.portable || is_copied_home(job, here) ||
            (!clv_exists(job.capture.c_str()) && is_same_owners(job.pointer, here)))
            return here;
    }
    return "";
}

} // namespace

std::string kvn_job_split_job_id(const std::string &pointer)
{
    return clv_del_file_ext(clv_split_path_file(pointer).file);
}

job_place job_place_of(const std::string &pointer)
{
    job_place place{kvn_job_split_job_id(pointer), pointer, ""};
    clv_sym_file table;
    if (clv_sym_file_read(table, pointer.c_str()))
        if (const clv_sym *path = clv_sym_file_select(table, "JOB_PATH"))
            place.capture = clv_path_comp(table, path->value.c_str()).value_or("");
    if (std::string here = place.capture.empty() ? "" : find_moved_job(place); !here.empty()) {
        follow_job(place, here);
        place.capture = std::move(here);
    }
    return place;
}

std::vector<std::pair<std::string, int>> job_place_directories()
{
    return {{KVN_ENV.path_drx_jobs, KVN_RELEASE},
            {KVN_ENV.path_jobs_560, 560},
            {KVN_ENV.path_jobs_510, 510},
            {KVN_ENV.path_jobs_500, 500}};
}

bool job_place_is_known(const std::string &id)
{
    return std::ranges::any_of(job_place_directories(), [&](const auto &place) {
        return !place.first.empty() && clv_exists(gen_path({place.first, id + JOB_POINTER}).c_str());
    });
}

bool job_place_announce(const job_place &job)
{
    const auto pointer = kvn_sym_open(job.pointer.c_str(), LOCK_MODE_NONE);
    if (!pointer || pointer->error)
        return false;
    kvn_sym_set(*pointer, SYM_STRING, "JOB_VERSION", std::to_string(KVN_RELEASE).c_str());
    kvn_sym_set(*pointer, SYM_PATH, "JOB_PATH", job.capture.c_str());
    kvn_sym_set(*pointer, SYM_STRING, "JOB_FINALIZE_STATUS", "0");
    return kvn_sym_write(*pointer) == 0;
}

bool job_place_make(const std::string &capture_top, std::string id, job_place &made)
{
    if (cre_dir(nullptr, capture_top.c_str()) != CRE_DIR_OK)
        return false;
    for (;; id.clear()) {
        if (id.empty())
            id = clv_kvn_create_job_id();
        const job_place place{id, pointer_of(id), gen_path({capture_top, id})};
        if (job_place_is_known(id) || finalize_knows(id))
            continue;
        if (make_folder(place.capture) == 0) {
            made = place;
            return true;
        }
        if (errno != EEXIST)
            return false;
    }
}
