#include "job/job_list.h"

#include "config/global_prop.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_cfg_whole.h"
#include "config/kvn_env.h"
#include "config/kvn_version.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_sym_file.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/at_once.h"
#include "scan/file_list.h"
#include "scan/img_list.h"

#include <algorithm>

job_check_code kvn_check_job_files(const std::string &capture)
{
    const auto check = [](const std::string &path, job_check_code missing, job_check_code rights) {
        const job_check_code code = !clv_exists(path.c_str())                            ? missing
                                    : clv_access(path.c_str()) != (CLV_WRITE | CLV_READ) ? rights
                                                                                         : JOB_CHECK_OK;
        if (code != JOB_CHECK_OK)
            LogPrint(LOG_TIME, "kvn_check_job_files: ERROR >%s< %s\n", path.c_str(),
                     code == missing ? "does not exist" : "permission denied");
        return code;
    };
    if (capture.empty())
        return JOB_CHECK_NO_PATH;
    if (const auto code = check(capture, JOB_CHECK_NO_CAPTURE, JOB_CHECK_CAPTURE_RIGHTS))
        return code;
    if (const auto code = check(gen_path({capture, "job"}), JOB_CHECK_NO_FILES, JOB_CHECK_FILES_RIGHTS))
        return code;
    return check(gen_path({capture, "job", "job-dir-info"}), JOB_CHECK_NO_INFO, JOB_CHECK_INFO_RIGHTS);
}

int clv_job_check_version(const std::string &capture)
{
    const std::string files = kvn_cfg_gen_job_files_path(capture.c_str(), "job");
    int result = 1;
    // The program that has worked on the job keeps what it needs in a file of its own.
    for (const std::string &path : {files, gen_path({capture, "job", "job"})}) {
        std::shared_ptr<kvn_cfg> cfg;
        if (path.empty() || kvn_cfg_read_whole(path, cfg) != 0)
            continue;
        result &= ~1;
        if (kvn_cfg_id_get_int(cfg->root, "Job.KvnMinVersionId", 0) >
            std::max(KVN_VERSION_ID, KVN_JOB_VERSION_ID))
            result |= 2;
        if (kvn_cfg_id_get_int(cfg->root, "Job.JobVersionId", 0) > KVN_JOB_VERSION_ID)
            result |= 4;
    }
    return result;
}

namespace
{

void explain(job_row &row, job_state state, const char *why)
{
    row.state = state;
    row.info = why;
}

void read_state(job_row &row)
{
    switch (kvn_check_job_files(row.place.capture)) {
    case JOB_CHECK_NO_CAPTURE:
        return explain(row, JOB_NO_CAPTURE, lang_get_string("job-browser", "capture path not found"));
    case JOB_CHECK_NO_PATH:
        return explain(row, JOB_NO_CAPTURE, lang_get_string("job-browser", "Corrupt job file"));
    case JOB_CHECK_CAPTURE_RIGHTS:
        return explain(row, JOB_CAPTURE_RIGHTS,
                       lang_get_string("job-browser", "Capture path permission denied"));
    case JOB_CHECK_NO_FILES:
    case JOB_CHECK_NO_INFO:
        return explain(row, JOB_NO_FILES, lang_get_string("job-browser", "Missing job dir"));
    case JOB_CHECK_FILES_RIGHTS:
    case JOB_CHECK_INFO_RIGHTS:
        return explain(row, JOB_NO_RIGHTS, lang_get_string("job-browser", "Permission denied"));
    default: return explain(row, JOB_UNKNOWN, lang_get_string("job-browser", "Unknown"));
    }
}

int release_of(int version) { return version > 6000000 ? KVN_RELEASE : version; }

} // namespace

job_row job_row_read(const std::string &pointer, int version)
{
    job_row row;
    row.place = job_place_of(pointer);
    row.name = row.place.id;
    row.version = version;
    const std::string folder = gen_path({row.place.capture, "job"});
    // The job's own list knows best: it is written page by page, other numbers when the job is closed.
    const std::string list =
        row.place.capture.empty() ? "" : kvn_gen_file_list_path(row.place.capture.c_str());
    const auto pages = clv_exists(list.c_str()) ? file_list_open(list.c_str()) : nullptr;
    if (pages) {
        row.images = file_list_used(*pages);
        row.changes = img_list_record<img_list_head>(file_list_get_head_data(*pages)).trans_count;
    }
    std::shared_ptr<kvn_cfg> info, job;
    const auto read = [](const std::string &path, std::shared_ptr<kvn_cfg> &cfg) {
        return kvn_cfg_read_whole(path, cfg) == 0;
    };
    if (row.place.capture.empty() || !read(gen_path({folder, "job-dir-info"}), info)) {
        read_state(row);
        return row;
    }
    const std::string active = kvn_cfg_id_get_str(info->root, "JobDirInfo.ActiveTemplate", "default");
    if (active.find('/') != active.npos || !read(gen_path({folder, active, "job"}), job)) {
        row.name = lang_get_string("job-browser", "ERROR: Open");
        row.state = JOB_UNKNOWN;
        return row;
    }
    kvn_cfg_item &root = job->root;
    row.created = kvn_cfg_id_get_int(root, "Job.CreateTime", 0);
    row.modified = kvn_cfg_id_get_int(root, "Job.JobModificationTime", 0);
    row.version = release_of(kvn_cfg_id_get_int(root, "Job.KvnVersionId", version));
    if (!pages)
        row.images = kvn_cfg_id_get_int(root, "Job.ImageCount", 0);
    row.template_id = kvn_cfg_id_get_str(root, "Job.JobTemplateId", "");
    row.name = kvn_cfg_id_get_str(root, "Job.JobName", "");
    row.info = kvn_cfg_id_get_str(root, "Job.ShortInfo", "");
    if (read(gen_path({folder, "job-info"}), info)) {
        row.user = kvn_cfg_id_get_str(info->root, "job_create_user", "");
        row.kvn_user = kvn_cfg_id_get_str(info->root, "kvn_job_create_user", "");
    }
    if (read(gen_path({folder, "job"}), info)) { // what the main program has noted since
        row.modified =
            kvn_cfg_id_get_int(info->root, "Job.JobModificationTime", static_cast<int>(row.modified));
        if (!pages)
            row.images = kvn_cfg_id_get_int(info->root, "Job.ImageCount", row.images);
        row.version = release_of(kvn_cfg_id_get_int(info->root, "Job.KvnVersionId", row.version));
    }
    if (row.version > KVN_RELEASE && !(global_prop.debug_flags & DEBUG_NO_JOB_VERSION_CONTROL))
        explain(row, JOB_NEWER, lang_get_string("job-browser", "Created with a newer KVN version."));
    return row;
}

void job_list(const std::function<void(const job_row &row)> &found, const std::stop_token &stop)
{
    struct pointer {
        std::string id, path;
        int version;
    };
    std::vector<pointer> all;
    for (const auto &[directory, version] : job_place_directories())
        if (!directory.empty())
            for (const std::string &name : dir_list(directory.c_str(), JOB_POINTER))
                all.push_back({kvn_job_split_job_id(name), gen_path({directory, name}), version});
    std::ranges::stable_sort(all, std::greater(), &pointer::id); // ids are times
    constexpr size_t TOGETHER = 128;                             // some wait for a disk while others are read
    for (size_t first = 0; first < all.size() && !stop.stop_requested(); first += TOGETHER) {
        std::vector<job_row> rows(std::min(TOGETHER, all.size() - first));
        at_once(rows.size(),
                [&](size_t i) { rows[i] = job_row_read(all[first + i].path, all[first + i].version); });
        std::ranges::for_each(rows, found);
    }
    // Jobs of version 4 are listed until they have been converted.
    if (KVN_ENV.path_jobs_500.empty())
        return;
    for (const std::string &name : dir_list(KVN_ENV.path_jobs_500.c_str(), ".drx-kvn-job")) {
        job_row row;
        row.place = job_place_of(gen_path({KVN_ENV.path_jobs_500, name}));
        clv_sym_file table;
        if (stop.stop_requested() || !clv_sym_file_read(table, row.place.pointer.c_str()) ||
            clv_sym_file_select(table, "JOB_CONVERTED") || job_place_is_known(row.place.id))
            continue;
        row.name = row.place.id;
        row.version = 400;
        if (!clv_sym_file_select(table, "JOB_PATH")) // it may refer to what only its conversion knows
            read_state(row);
        else
            explain(row, JOB_OLD_FORMAT, lang_get_string("job-browser", "Needs convert to KVN 5"));
        found(row);
    }
}
