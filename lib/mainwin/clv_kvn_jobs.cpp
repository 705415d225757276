/*
 * Carries out the commands that choose, make, change, delete or copy a job. The usual path is to
 * note the open job's file, leave it, run a dialog and open what the user chose there. When
 * nothing came of it, return_to or return_from_browser goes back to the noted file. Jobs handed to
 * finalize or deleted are forgotten as the last one, so that they are not opened again.
 * job_commands at the end binds the methods to their signals.
 */
#include "mainwin/clv_kvn_members.h"

#include "commands/errand.h"
#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "finalize/clv_finalize_job.h"
#include "finalize/finalize_marker.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "job/job_store.h"
#include "jobs/clv_job.h"
#include "jobs/clv_job_browser.h"
#include "jobs/clv_job_name.h"
#include "jobs/job_make.h"
#include "jobs/job_template_dialog.h"
#include "script/signal_command.h"

namespace
{

// What "signal-kvn-job-select" may name.
constexpr struct {
    const char *key;
    unsigned bit;
} POLICIES[] = {
    {"cancel", CLV_JOB_BROWSER_BUTTON_CLOSE},
    {"open", CLV_JOB_BROWSER_BUTTON_OPEN},
    {"edit", CLV_JOB_BROWSER_BUTTON_EDIT},
    {"finalize", CLV_JOB_BROWSER_BUTTON_FINALIZE},
    {"finalize_delete", CLV_JOB_BROWSER_BUTTON_FINALIZE_DELETE},
    {"delete", CLV_JOB_BROWSER_BUTTON_DELETE},
    {"convert_500", 0x80},
    {"search_capture", 0x100},
    {"click_select", CLV_JOB_BROWSER_ACTIVATE_OPENS},
};

// Turns the message into the buttons of the browser: "open&edit" gives the bits of both. No
// message gives the usual choice of one job, and a message without a known key still gives the
// close button, so that the user can get out.
unsigned policy_of(const char *message)
{
    if (!message)
        return JOB_BROWSER_OPEN_ONE;
    const msg_list list = min_lex_split_msg(message, '&', '=');
    unsigned policy = 0;
    for (const auto &row : POLICIES)
        if (min_lex_split_msg_find(list, row.key))
            policy |= row.bit;
    return policy ? policy : CLV_JOB_BROWSER_BUTTON_CLOSE;
}

} // namespace

// ---- leaving the open job, and coming back ----

// Unless another program has opened the next one meanwhile. What was asked for did not come.
int clv_kvn::return_to(const std::string &file)
{
    if (!job)
        open_last(file);
    return SIGNAL_GIVEN_UP;
}

// Unless it is being finalized, or gone.
int clv_kvn::open_last(const std::string &file)
{
    // A file whose name yields no id cannot be looked up in finalize, so for it only being there
    // counts.
    const std::string id = kvn_job_split_job_id(file);
    constexpr int AWAY = FINALIZE_STATUS_RUNNING | FINALIZE_STATUS_PAUSE | FINALIZE_STATUS_DELETED;
    if (!clv_exists(file.c_str()) || (!id.empty() && finalize_get_status(id) & AWAY))
        return SIGNAL_GIVEN_UP;
    // The earlier mode is not kept: a job that was open as KVN_MODE_VIEWER comes back as
    // KVN_MODE_SCAN.
    return open_job(file, KVN_MODE_SCAN);
}

// Who has finalized or deleted one there is done with the job before, too.
int clv_kvn::return_from_browser(const std::string &file)
{
    // open_job fills LastJob, so when it is empty after a job was open, that job has been
    // forgotten since. Then 0 is given and nothing is reopened.
    return kvn_env_cfg_get_str("LastJob", "").empty() ? 0 : return_to(file);
}

// ---- choosing one ----

int clv_kvn::select_job(unsigned policy)
{
    // Has to be noted before leave(), after which `job` is empty and the way back would be lost.
    const std::string before = job ? job->file : "";
    if (!leave())
        return 1;
    GtkWidget *const browser = clv_job_browser_new();
    clv_job_browser_set_policy(browser, policy);
    const int result = clv_dialog_run_with_toplevel(browser, self, false);
    // The choice is read out before the browser is destroyed, and only then is the window tested,
    // so the browser is cleaned up in either case.
    const std::string chosen = clv_job_browser_get_job_file(browser);
    const int page = clv_job_browser_get_page(browser);
    gtk_widget_destroy(browser);
    if (is_gone(self))
        return 0;
    if (result == JOB_BROWSER_OPEN && !chosen.empty())
        return open_job(chosen, KVN_MODE_SCAN);
    if (result == JOB_BROWSER_EDIT && !chosen.empty())
        return run_job_window(chosen, page);
    return return_from_browser(before);
}

// ---- the job window ----

// With a job it changes that one, else it makes a new one.
int clv_kvn::run_job_window(std::string file, int page)
{
    if (const std::string id = kvn_job_split_job_id(file); !id.empty() && finalize_active(id))
        file.clear(); // finalize has it
    const std::string before = job ? job->file : "";
    if (!leave())
        return 1;
    // Goes round again in one case: finalize or delete answers FINALIZE_JOB_EDIT. Then the window
    // comes back with the same file on its page of image files, and the user can change the paths
    // and try again. Each other outcome returns.
    for (;;) {
        GtkWidget *const window = clv_job_new();
        if (!file.empty())
            clv_job_load_job(window, file, page);
        clv_job_set_job_page_focus(window);
        const int result = clv_dialog_run_with_toplevel(window, self, false);
        file = clv_job_get_job_file(window);
        gtk_widget_destroy(window);
        if (is_gone(self))
            return 0;
        if (file.empty())
            return return_to(before);
        int done;
        switch (result) {
        case JOB_EXIT_VIEWER: return open_job(file, KVN_MODE_VIEWER);
        case JOB_EXIT_SELECT:
        case JOB_EXIT_CREATE: return open_job(file, KVN_MODE_SCAN);
        // These three need no callback for leaving, unlike the same calls for an open job, because
        // leave() has already run above.
        case JOB_EXIT_FINALIZE: done = clv_finalize_job(file.c_str(), 0, false); break;
        case JOB_EXIT_FINALIZE_DELETE: done = clv_finalize_delete_job(file.c_str(), 0); break;
        case JOB_EXIT_DELETE: done = clv_delete_job(file.c_str()); break;
        default: return return_to(before);
        }
        if (is_gone(self))
            return 0;
        // The job is on its way, so it must not be offered as the last one, and the job that was
        // open before is not reopened either.
        if (done == FINALIZE_JOB_QUEUED)
            return job_store_forget_last(), 0;
        if (done != FINALIZE_JOB_EDIT)
            return return_to(before);
        page = JOB_PAGE_IMAGE_FILES;
    }
}

// ---- a new one, in one step ----

int clv_kvn::create_job(const std::string &template_id, bool direct)
{
    job_place made;
    // Only asks, and does not close: the open job stays until the new one exists. open_job below
    // does the closing.
    if (!may_leave()) // asked later, a "no" would leave an empty new job behind
        return 1;
    if (clv_job_create_job_quick(self, template_id, direct, made) != 0 ||
        is_gone(self)) // what was open stays open
        return 1;
    quick_scan.lose_pages(); // nobody is asked twice
    return open_job(made.pointer, KVN_MODE_SCAN);
}

int clv_kvn::save_as_template()
{
    if (!job || mode != KVN_MODE_SCAN)
        return 1;
    // A copy, because the question for the name lets other things happen, and the paths used
    // afterwards must still be those of this job.
    const kvn_job of = *job;
    job_files copy;
    if (!copy.load(of.files))
        return say("dlg_error", lang_get_string("job", "ERROR: copy job template")), 1;
    const auto record = kvn_cfg_read(copy.file("job").c_str());
    const std::string info = record ? kvn_cfg_id_get_str(record->root, "Job.ShortInfo", "") : "",
                      name = job_template_ask_name(self, copy, of.name, info);
    if (name.empty())
        return SIGNAL_GIVEN_UP;
    // Comes after the name is given, so a user who gives up leaves the files of the job as they
    // were.
    save_settings();
    for (const std::string &files : {of.files, copy.path()}) // the job comes back to them, too
        scan_sets_write_template(files, current_set());
    // Only the copy loses its scanners; the files of the job keep theirs.
    scan_sets_forget_scanners(copy.path());
    const std::string error = job_make_save_template(copy, name);
    if (!error.empty())
        return say("dlg_error", error.c_str()), 1;
    kvn_script_signal_send("signal-script-templ-list-changed");
    if (!is_gone(self))
        tell(job_template_saved_text(name).c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_IDLE);
    return 0;
}

int clv_kvn::delete_job(bool with_browser)
{
    const std::string file = job ? job->file : "";
    // The browser may delete any job, the open one too, so that one is left first.
    // return_from_browser then decides whether to go back to it.
    if (with_browser) { // it deletes the jobs itself
        if (!leave())
            return 1;
        GtkWidget *const browser = clv_job_browser_new();
        clv_job_browser_set_policy(browser, JOB_BROWSER_DELETE_SEVERAL);
        run_dialog(browser);
        return is_gone(self) ? 0 : return_from_browser(file);
    }
    if (!job)
        return say("dlg_info", lang_get_string("prune_sel_job", "Error open job file")), 1;
    // The callback closes the job only when the deletion goes ahead. So after a failure a job that
    // is still open was never left and gives 1, while one that was left is opened again through
    // return_to.
    if (clv_delete_job(file.c_str(), [this] { return leave(); }) != FINALIZE_JOB_QUEUED)
        return is_gone(self) ? 0 : job ? 1 : return_to(file);
    job_store_forget_last();
    choose_next_job();
    return 0;
}

std::vector<signal_command> clv_kvn::job_commands()
{
    using call = const script_signal_call &;
    const auto page_of = [](call now) {
        return now.message ? clv_job_page_str_to_id(now.message) : JOB_PAGE_JOB;
    };
    const auto kept = [](const char *id) { return kvn_env_cfg_get_str(id, ""); };
    return {
        {"signal-kvn-job-load", ACTIVE_LOADING,
         [this](call now) {
             return now.message ? open_job(now.message, KVN_MODE_SCAN)
                                : signal_fails("its message is the path of a .kvn-job");
         }},
        {"signal-kvn-job-select", ACTIVE_LOADING,
         [this](call now) { return select_job(policy_of(now.message)); }},
        {"signal-kvn-job-load-last", ACTIVE_LOADING,
         [this, kept] {
             const std::string last = kept("LastJob");
             // 1 stands for a file that is not there or a job that open_job did not open. Only
             // then does the user get the browser, or an unattended program an error; other
             // results go back as they are.
             const int opened = clv_exists(last.c_str()) ? open_last(last) : 1;
             if (opened != 1 || is_gone(self))
                 return opened;
             return is_unattended() ? signal_fails("there is no last job that could be opened")
                                    : select_job(JOB_BROWSER_OPEN_ONE);
         }},
        {"signal-kvn-job-load-last-quick", ACTIVE_LOADING,
         [this, kept] { return open_last(kept("LastJobQuick")); }},
        {"signal-kvn-job-create-quick", ACTIVE_LOADING,
         [this] { return create_job(kvn_env_cfg_get_str("ClvJob.JobTemplateId", "default"), false); }},
        {"signal-kvn-job-create-with-template", ACTIVE_LOADING,
         [this](call now) {
             if (!now.message)
                 return signal_fails("its message names a template: template=default");
             std::string id;
             int direct = 0;
             now.read({msg_request::str("template", id), msg_request::integer("direct", direct)});
             // Lets the bare name do: with the message "default" no template key is found, and the
             // whole message becomes the id.
             if (id.empty())
                 id = now.message;
             // Compares the last part of the path that was found with the id. When they differ,
             // the path belongs to another template, and no job is made from it.
             const std::string found = clv_split_path_file(clv_job_get_template_path(id)).file;
             if (found != id) { // who names one wants no other
                 const char *const text = lang_get_string_fmt("kvn", "There is no template %s");
                 return tell_info(clv_strdup_printf(text, id.c_str()).c_str()), 1;
             }
             return create_job(id, direct != 0);
         }},
        {"signal-kvn-job-create", ACTIVE_LOADING,
         [this, page_of](call now) { return run_job_window("", page_of(now)); }},
        {"signal-kvn-job-edit", ACTIVE_LOADING,
         [this, kept, page_of](call now) {
             // Without an open job the last one is edited. run_job_window starts a new one instead
             // when finalize is busy with it.
             return run_job_window(job ? job->file : kept("LastJob"), page_of(now));
         }},
        {"signal-kvn-job-delete", ACTIVE_LOADING, [this] { return delete_job(false); }},
        {"signal-kvn-job-browser-delete", ACTIVE_LOADING, [this] { return delete_job(true); }},
        {"signal-kvn-job-create-template", ACTIVE_LOADING, [this] { return save_as_template(); }},
    };
}
