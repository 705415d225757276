#include "mainwin/clv_kvn_members.h"

#include "config/kvn_env.h"
#include "finalize/clv_finalize_job.h"
#include "foundation/disk_trouble.h"
#include "foundation/lang.h"
#include "job/job_store.h"
#include "jobs/clv_job.h"
#include "jobs/clv_job_browser.h"
#include "script/signal_command.h"
#include "windows/finalize_window.h"

// What the commands differ in: what is asked of finalize, the page of the job window when the job's paths
// have to be changed first, and whether the user is done with the job afterwards.
struct finalize_order {
    const char *signal, *command; // as "signal-kvn-finalize" has it in "cmd"; null: only one of the two
    int (*start)(const char *job_file, int flags, const std::function<bool()> &leave);
    int page = JOB_PAGE_JOB;
    bool is_done = false;
};

namespace
{

using leaving = const std::function<bool()> &;

template <int (*start)(const char *job_file, int flags, bool no_checks)>
int with_checks(const char *job_file, int flags, leaving leave)
{
    return leave() ? start(job_file, flags, false) : FINALIZE_JOB_REFUSED;
}

int merge(const char *job_file, int flags, leaving leave)
{
    return leave() ? clv_finalize_job_merge(job_file, flags) : FINALIZE_JOB_REFUSED;
}

const finalize_order ROWS[] = {
    {"signal-kvn-finalize", "normal", with_checks<clv_finalize_job>, JOB_PAGE_IMAGE_FILES, true},
    {"signal-kvn-finalize-merge", "merge", merge, JOB_PAGE_IMAGE_FILES, true},
    {"signal-kvn-finalize-and-delete", "finalize-and-delete-job", clv_finalize_delete_job, JOB_PAGE_JOB,
     true},
    {"signal-kvn-finalize-marked", "marked", with_checks<clv_finalize_marked_images>},
    {"signal-kvn-finalize-marked-normal", "marked-normal-order",
     with_checks<clv_finalize_marked_images_normal>},
    {"signal-kvn-finalize-without-placeholder", "without-placeholder",
     with_checks<clv_finalize_without_placeholder>},
    {nullptr, "delete-only",
     [](const char *job_file, int, leaving leave) { return clv_delete_job(job_file, leave); }},
};

} // namespace

int clv_kvn::finalize(const finalize_order &row, bool chooses_next)
{
    if (!job)
        return say("dlg_info", lang_get_string("prune_sel_job", "Please load a job")), 1;
    if (const auto store = clv_img_mng_get_store(img_mng);
        store && store->is_away()) // it stays open until then
        return tell_error(disk_trouble(job->capture).c_str()), 1;
    const std::string file = job->file;
    bool has_left = false;
    const int result = row.start(file.c_str(), std::exchange(finalize_flags, 0), [this, &has_left] {
        has_left = leave();
        if (has_left) // the disk for the files may take its time to answer
            tell(lang_get_string("finalize", "Finalize"), CLV_STATUS_DISPLAY | CLV_STATUS_WORK);
        return has_left;
    });
    if (is_gone(self))
        return 0;
    if (has_left)
        tell_ready();
    return has_left ? end_finalize(row, file, result, chooses_next) : 1;
}

int clv_kvn::end_finalize(const finalize_order &row, const std::string &file, int result, bool chooses_next)
{
    if (result == FINALIZE_JOB_EDIT)
        return run_job_window(file, row.page);
    if (result != FINALIZE_JOB_QUEUED)
        return return_to(file);
    if (row.is_done || !row.signal) // else the rest of the job is still to do
        job_store_forget_last();
    if (row.is_done && chooses_next)
        choose_next_job();
    return 0;
}

// As the user has it in his settings. The job is on its way, so he need not wait for it.
void clv_kvn::choose_next_job()
{
    enum { NEW_JOB = 4, BROWSER = 5 };
    const int action = kvn_env_cfg_get_int("KvnProperties.AfterFinalizeDialog", 1);
    if (action == NEW_JOB)
        run_job_window("", JOB_PAGE_JOB);
    else if (action == BROWSER)
        select_job(JOB_BROWSER_OPEN_ONE);
}

std::vector<signal_command> clv_kvn::finalize_commands()
{
    std::vector<signal_command> all = {{"signal-finalize-present", BESIDE_ANYTHING, finalize_present}};
    for (const finalize_order &row : ROWS)
        if (row.signal)
            all.push_back({row.signal, ACTIVE_LOADING, [this, &row](const script_signal_call &call) {
                               if (&row != ROWS || !call.message || !*call.message)
                                   return finalize(row, true);
                               std::string command;
                               call.read({msg_request::str("cmd", command)});
                               for (const finalize_order &each : ROWS)
                                   if (each.command && command == each.command)
                                       return finalize(each, &each == ROWS); // a script goes on by itself
                               return signal_fails("there is no such cmd to finalize with");
                           }});
    return all;
}
