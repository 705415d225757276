/*
 * Keeps the rows of the queue in a configuration file between runs, and works out from the files
 * that a job leaves how it is doing when another program runs it. Loading and storing go through
 * the same two tables of keys and members. In memory an empty account means the current user,
 * while the file holds the name. As accounts share the file, a write reads it again and puts the
 * colleagues' rows back beside ours. For the colleagues' jobs, finalize_rows_of_others() builds
 * rows from the requests, and finalize_rows_follow() then brings their state up to date.
 */
#include "finalize/finalize_queue_file.h"

#include "config/kvn_cfg_text.h"
#include "config/kvn_cfg_whole.h"
#include "config/kvn_env.h"
#include "finalize/finalize_account.h"
#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_job_request.h"
#include "finalize/finalize_marker.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "platform/file_turn.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <glib.h>
#include <iterator>

namespace
{

// These keys are the file format: under a changed key, the values of existing lists come back as
// empty text, or as 0 for NUMBERS. The members `position` and `total` are in neither table and
// start from 0 after a restart.
constexpr struct {
    const char *key;
    std::string finalize_row::*text;
} TEXTS[] = {
    {"JobId", &finalize_row::job_id},
    {"JobName", &finalize_row::job_name},
    {"capture_path", &finalize_row::capture_path},
    {"image_path", &finalize_row::image_path},
};
constexpr struct {
    const char *key;
    int finalize_row::*number;
} NUMBERS[] = {
    {"Rank", &finalize_row::rank},
    {"ProgressCreate", &finalize_row::progress},
    {"ErrorCount", &finalize_row::errors},
    {"create_time", &finalize_row::create_time},
};

std::string queue_file() { return gen_path({KVN_ENV.path_drx_finalize, "job-list"}); }

// A job whose program ended while it ran waits again.
finalize_status kept_status(int status)
{
    return status == FINALIZE_STATUS_RUNNING || status == FINALIZE_STATUS_NONE
               ? FINALIZE_STATUS_WAIT
               : static_cast<finalize_status>(status);
}

// Of all accounts.
int read_list(std::vector<finalize_row> &rows)
{
    std::shared_ptr<kvn_cfg> cfg;
    // Code 1 is no damage: the list then is empty and the caller gets 0.
    if (const int error = kvn_cfg_read_whole(queue_file(), cfg))
        return error > 1;
    kvn_cfg_group_foreach(cfg->root, "JobList", [&](kvn_cfg_item &item) {
        finalize_row row;
        for (auto &[key, text] : TEXTS)
            row.*text = kvn_cfg_id_get_str(item, key, "");
        for (auto &[key, number] : NUMBERS)
            row.*number = kvn_cfg_id_get_int(item, key, 0);
        row.status = kept_status(kvn_cfg_id_get_int(item, "Status", 0));
        row.phase = static_cast<finalize_phase>(kvn_cfg_id_get_int(item, "action_id", 0));
        row.account = kvn_cfg_id_get_str(item, "User", "");
        if (row.account == g_get_user_name())
            row.account.clear();
        // An entry with an invalid id is dropped without an error, since the id later becomes part
        // of paths and of a group name.
        if (finalize_job_id_valid(row.job_id))
            rows.push_back(std::move(row));
    });
    return 0;
}

} // namespace

int finalize_queue_read(std::vector<finalize_row> &rows)
{
    const int error = read_list(rows);
    std::erase_if(rows, [](const finalize_row &row) { return !row.account.empty(); });
    return error;
}

int finalize_queue_write(const std::vector<finalize_row> &ours)
{
    // Taken before the list is read and held until it is replaced, so that what a colleague's
    // program writes in between is not lost.
    const file_turn turn(queue_file());
    std::vector<finalize_row> rows, before;
    read_list(before);
    // A colleague's row with an id that is also in `ours` gives way: the groups below are named by
    // the id alone, and both rows would land in one.
    std::ranges::copy_if(before, std::back_inserter(rows), [&ours](const finalize_row &row) {
        return !row.account.empty() &&
               std::ranges::find(ours, row.job_id, &finalize_row::job_id) == ours.end();
    });
    rows.insert(rows.end(), ours.begin(), ours.end());

    auto cfg = kvn_cfg_from_mem("");
    kvn_cfg_get_add_group(cfg->root, "JobList");
    for (const finalize_row &row : rows) {
        kvn_cfg_item &item = *kvn_cfg_get_add_group(cfg->root, "JobList.JobId" + row.job_id);
        for (auto &[key, text] : TEXTS)
            kvn_cfg_id_set_str(item, key, (row.*text).c_str());
        for (auto &[key, number] : NUMBERS)
            kvn_cfg_id_set_int(item, key, row.*number);
        kvn_cfg_id_set_int(item, "Status", kept_status(row.status));
        kvn_cfg_id_set_int(item, "action_id", row.phase);
        kvn_cfg_id_set_str(item, "User", row.account.empty() ? g_get_user_name() : row.account.c_str());
    }
    const std::string file = queue_file();
    // The copy has to precede the replacement, as it is to hold the previous list. If it fails,
    // the new list is written all the same.
    if (clv_exists(file.c_str())) {
        const replace_unsynced working_copy;
        clv_copy_file(file.c_str(), gen_path({KVN_ENV.path_drx_tmp, "job-list-undo"}).c_str());
    }
    return replace_file(file.c_str(), kvn_cfg_write_text(*cfg), 0666, REPLACE_PROTECTED) == REPLACE_OK
               ? 0
               : errno;
}

void finalize_row_look(finalize_row &row)
{
    row.status = finalize_get_status(row.job_id);
    if (row.status != FINALIZE_STATUS_RUNNING)
        return;
    const std::string commands = gen_path({row.capture_path, FINALIZE_JOB_FILE});
    std::error_code missing;
    const auto size = static_cast<int64_t>(std::filesystem::file_size(commands, missing));
    // Without commands there is nothing to measure, and an empty file would make the division
    // below one by zero. Position 1500 of 6000 bytes gives 150000 / 6000 = 25 percent. The product
    // is taken in 64 bits, because 100 times a position above some 21 million exceeds an int; a
    // negative position counts as 0.
    if (missing || !size)
        row.status = FINALIZE_STATUS_WAIT;
    else
        row.progress =
            static_cast<int>(std::max(finalize_read_pos(commands.c_str()), 0) * int64_t{100} / size);
}

int finalize_row_read(const std::string &request_file, finalize_row &row)
{
    finalize_job_request request;
    const int error = finalize_request_read(request_file, row.job_id, request);
    // Copied on an error too: finalize_rows_of_others() ignores the code and still shows the job,
    // if only by its id.
    row.job_name = request.job_name;
    row.capture_path = request.capture_path;
    row.image_path = request.image_path;
    row.create_time = request.create_time;
    return error;
}

std::vector<finalize_row> finalize_rows_of_others(const std::map<std::string, finalize_status> &jobs)
{
    std::vector<finalize_row> rows;
    for (const auto &[job_id, status] : jobs) {
        finalize_row row;
        row.job_id = job_id;
        const std::string request = finalize_request_file(job_id);
        row.account = finalize_account_of(request);
        if (row.account.empty() || row.account == g_get_user_name())
            continue;
        finalize_row_read(request, row);
        row.status = status == FINALIZE_STATUS_PAUSE ? status : FINALIZE_STATUS_WAIT;
        rows.push_back(std::move(row));
    }
    return rows;
}

// Asks once per account whether its queue works, and looks at its rows until one is found running.
// Of three rows, if the second runs, the third is not looked at, and if it was shown as running it
// goes back to waiting. Without a working queue no row of the account stays running.
void finalize_rows_follow(std::vector<finalize_row> &others)
{
    std::map<std::string, bool> may_run; // by account, each of which has one job in work
    for (finalize_row &row : others) {
        const auto [its, is_new] = may_run.try_emplace(row.account);
        if (is_new)
            its->second = finalize_works(row.account);
        if (its->second)
            finalize_row_look(row);
        else if (row.status == FINALIZE_STATUS_RUNNING)
            row.status = FINALIZE_STATUS_WAIT;
        its->second = its->second && row.status != FINALIZE_STATUS_RUNNING;
    }
}
