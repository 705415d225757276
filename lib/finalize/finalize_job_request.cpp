/*
 * Moves a job's request between its file and a finalize_job_request, tells whether a file changed
 * after the request was decided, and tracks whether a finished job still matches its pages.
 * Reading and writing walk the same three tables of keys and members, so a new member takes one
 * line there. For the tracking, finalize_job_opens() stores the count of page changes in the ready
 * marker and turns it into the modified one. finalize_job_closes() turns it back when the count is
 * the same. finalize_mark_modified() sets the count to -1, after which closing does not.
 */
#include "finalize/finalize_job_request.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_cfg_whole.h"
#include "finalize/finalize_err.h"
#include "finalize/finalize_marker.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "imgmng/img_page.h"
#include "platform/new_file_status.h"
#include "scan/file_list.h"

#include <ctime>
#include <sys/stat.h>
#include <utility>

namespace
{

constexpr char DST_PATH_LIST[] = "FinalizeJob.DstPathList";

// A key without an error of its own may be absent and then gives an empty text.
struct text_key {
    const char *id;
    std::string finalize_job_request::*text;
    int missing = 0; // the error when it is not there
};
constexpr text_key TEXTS[] = {
    {"FinalizeJob.JobId", &finalize_job_request::job_id, FINALIZE_ERR_READ_REQUEST},
    {"FinalizeJob.JobName", &finalize_job_request::job_name},
    {"FinalizeJob.JobCapturePath", &finalize_job_request::capture_path, FINALIZE_ERR_NO_CAPTURE_PATH},
    {"FinalizeJob.KvnJobFile", &finalize_job_request::job_file, FINALIZE_ERR_READ_REQUEST},
    {"FinalizeJob.FinalizeUser", &finalize_job_request::finalize_user, FINALIZE_ERR_READ_REQUEST},
    {"FinalizeJob.KvnFinalizeUser", &finalize_job_request::kvn_finalize_user, FINALIZE_ERR_READ_REQUEST},
    {"FinalizeJob.ImagePath", &finalize_job_request::image_path},
};

struct number_key {
    const char *id;
    int finalize_job_request::*number;
};
constexpr number_key NUMBERS[] = {
    {"FinalizeJob.FinalizeFlags", &finalize_job_request::flags},
    {"FinalizeJob.FinalizeFlags03", &finalize_job_request::images},
    {"FinalizeJob.DeleteJob", &finalize_job_request::mode},
    {"FinalizeJob.CreateTime", &finalize_job_request::create_time},
    {"FinalizeJob.Asked", &finalize_job_request::asked},
    {"FinalizeJob.AskedNanoseconds", &finalize_job_request::asked_nanoseconds},
    {"FinalizeJob.Changes", &finalize_job_request::changes},
    {"FinalizeJob.WithoutDrawing", &finalize_job_request::without_drawing},
};

struct switch_key {
    const char *id;
    bool finalize_job_request::*on;
};
constexpr switch_key SWITCHES[] = {
    {"FinalizeJob.DelDstDir", &finalize_job_request::del_dst_dir},
    {"FinalizeJob.Merge", &finalize_job_request::merge},
    {"FinalizeJob.DeletePrevious", &finalize_job_request::delete_previous},
    {"FinalizeJob.OnlyOwn", &finalize_job_request::only_own},
};

// Requests were written with either kind of number.
int get_number(kvn_cfg_item &root, const char *id, int otherwise)
{
    // An item that is missing takes the second way, where `otherwise` counts.
    const kvn_cfg_item *item = kvn_cfg_search_item(root, id);
    return item && item->type == KVN_CFG_TYP_UINT ? static_cast<int>(kvn_cfg_id_get_uint(root, id, 0))
                                                  : kvn_cfg_id_get_int(root, id, otherwise);
}

} // namespace

int finalize_request_read(const std::string &path, const std::string &job_id, finalize_job_request &request)
{
    auto cfg = kvn_cfg_read(path.c_str());
    if (!cfg)
        return FINALIZE_ERR_OPEN_REQUEST;
    for (const text_key &key : TEXTS) {
        const bool there = kvn_cfg_search_item(cfg->root, key.id) != nullptr;
        if (!there && key.missing)
            return key.missing;
        request.*key.text = there ? kvn_cfg_id_get_str(cfg->root, key.id, "") : "";
    }
    // DeleteJob has to be there, because a missing number would pass as 0, which is FINALIZE_JOB.
    if (!kvn_cfg_search_item(cfg->root, "FinalizeJob.DeleteJob") || request.job_id != job_id ||
        !finalize_job_id_valid(job_id))
        return FINALIZE_ERR_READ_REQUEST;
    // What is missing gets the value of a fresh request, not what `request` held before: without a
    // Changes key it is -1.
    for (const number_key &key : NUMBERS)
        request.*key.number = get_number(cfg->root, key.id, finalize_job_request().*key.number);
    for (const switch_key &key : SWITCHES)
        request.*key.on = get_number(cfg->root, key.id, 0) != 0;
    request.dst_paths.clear();
    kvn_cfg_var_foreach(cfg->root, DST_PATH_LIST, [&](kvn_cfg_item &item) {
        if (auto *text = std::get_if<std::string>(&item.value))
            request.dst_paths.push_back(*text);
    });
    // The key was there, or the loop over the texts had returned, but its text may be empty.
    return request.capture_path.empty() ? FINALIZE_ERR_NO_CAPTURE_PATH : 0;
}

std::string finalize_request_user(const std::string &path)
{
    const auto cfg = kvn_cfg_read(path.c_str());
    return cfg ? kvn_cfg_id_get_str(cfg->root, "FinalizeJob.FinalizeUser", "") : "";
}

int finalize_request_write(const std::string &path, const finalize_job_request &request)
{
    auto cfg = kvn_cfg_from_mem("");
    // An empty image path is left out; finalize_request_set_image_path() adds it once it is known.
    for (const text_key &key : TEXTS)
        if (key.text != &finalize_job_request::image_path || !request.image_path.empty())
            kvn_cfg_id_set_str(cfg->root, key.id, (request.*key.text).c_str());
    for (const number_key &key : NUMBERS)
        kvn_cfg_id_set_int(cfg->root, key.id, request.*key.number);
    for (const switch_key &key : SWITCHES)
        kvn_cfg_id_set_int(cfg->root, key.id, request.*key.on);
    kvn_cfg_id_set_int(cfg->root, "FinalizeJob.FinalizeFlags02", 0);
    // The group is written even when no path follows, except for a request that just deletes.
    if (request.mode != DELETE_ONLY)
        kvn_cfg_get_add_group(cfg->root, DST_PATH_LIST);
    // The third path gets the key FinalizeJob.DstPathList.DstPath002.
    for (size_t i = 0; i < request.dst_paths.size(); ++i)
        kvn_cfg_id_set_str(cfg->root, clv_strdup_printf("%s.DstPath%03zu", DST_PATH_LIST, i),
                           request.dst_paths[i].c_str());
    return kvn_cfg_write_whole(*cfg, path);
}

std::timespec finalize_disk_time(const std::string &directory)
{
    // A new file gets its time from the disk that holds it; our own clock serves when none can be
    // made.
    if (const auto made = new_file_status(existing_dir(directory)))
        return made->st_ctim;
    std::timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    return now;
}

bool finalize_request_is_older(const finalize_job_request &request, const std::string &file)
{
    using moment = std::pair<long, long>;
    struct stat status;
    if (!request.asked || stat(file.c_str(), &status) != 0)
        return false;
    // Without nanoseconds in the request those of the file are dropped, too: asked at 100, a
    // change at 100.7 counts as 100 and is not later.
    const moment changed(status.st_ctim.tv_sec, request.asked_nanoseconds ? status.st_ctim.tv_nsec : 0);
    if (changed <= moment(request.asked, request.asked_nanoseconds)) // or unknown
        return false;
    // What seems to come from the future was there before somebody set the clock back.
    if (changed.first <= time(nullptr))
        return true;
    // The disk's clock is asked just for a time ahead of ours, as that takes a new file. A change
    // that is not ahead of the disk's clock either is a real one; beyond it, the file does not
    // count as changed.
    const std::timespec now = finalize_disk_time(clv_split_path_file(file).directory);
    return changed <= moment(now.tv_sec, now.tv_nsec);
}

int finalize_request_set_image_path(const std::string &path, const std::string &image_path)
{
    auto cfg = kvn_cfg_open(path.c_str(), LOCK_MODE_NONE);
    if (!cfg || cfg->read_error)
        return FINALIZE_ERR_OPEN_REQUEST;
    kvn_cfg_id_set_str(cfg->root, "FinalizeJob.ImagePath", image_path.c_str());
    return kvn_cfg_write(*cfg);
}

namespace
{

constexpr char CHANGES[] = "FinalizeJob.Changes";

int changes_of(const std::string &capture_path) // -1: unknown
{
    const auto list = file_list_open(kvn_gen_file_list_path(capture_path.c_str()).c_str());
    return list ? img_page_changes(capture_path,
                                   img_list_record<img_list_head>(file_list_get_head_data(*list)))
                : -1;
}

// Gives what it was.
int set_changes(const std::string &job_id, finalize_marker marker, int changes)
{
    const auto cfg = kvn_cfg_open(finalize_marker_file(job_id, marker).c_str(), LOCK_MODE_NONE);
    if (!cfg || cfg->read_error)
        return -1;
    const int before = get_number(cfg->root, CHANGES, -1);
    kvn_cfg_id_set_int(cfg->root, CHANGES, changes);
    // A failed write gives -1 as well, so the caller treats the old count as unknown.
    return kvn_cfg_write(*cfg) == 0 ? before : -1;
}

} // namespace

void finalize_mark_modified(const std::string &job_id)
{
    const int status = finalize_get_status(job_id);
    if (status == FINALIZE_STATUS_READY)
        finalize_marker_change(job_id, MARKER_READY, MARKER_MODIFIED);
    // `status` is from before the change above, so a job that was ready gets here, too.
    if (status == FINALIZE_STATUS_READY || status == FINALIZE_STATUS_MODIFIED)
        set_changes(job_id, MARKER_MODIFIED, -1);
}

void finalize_job_opens(const std::string &job_id, const std::string &capture_path)
{
    if (finalize_get_status(job_id) != FINALIZE_STATUS_READY)
        return;
    // The count goes in before the marker changes, and finalize_job_closes() looks for it in the
    // modified one: the change has to carry the content along.
    set_changes(job_id, MARKER_READY, changes_of(capture_path));
    finalize_marker_change(job_id, MARKER_READY, MARKER_MODIFIED);
}

void finalize_job_closes(const std::string &job_id, const std::string &capture_path)
{
    if (finalize_get_status(job_id) != FINALIZE_STATUS_MODIFIED)
        return;
    // Reading the count also wipes it, so it serves for one closing.
    const int before = set_changes(job_id, MARKER_MODIFIED, -1);
    // Opened at 12 and closed at 12, the job is ready again; at 13 it stays modified. The test
    // against 0 keeps two unknown counts, -1 and -1, from passing as equal.
    if (before >= 0 && before == changes_of(capture_path))
        finalize_marker_change(job_id, MARKER_MODIFIED, MARKER_READY);
}
