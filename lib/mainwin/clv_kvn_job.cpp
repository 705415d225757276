/*
 * Opens and closes the one job that the window holds in `job`. open_job leaves the old job, has
 * read_job fill `job`, and then brings up hotkeys, pages, scanner and buttons in that order. leave
 * asks through may_leave and then runs close_job, which takes all this down again, while end_job
 * stops the scan and closes without asking. Signals sent on the way run other code that may close
 * the job or the window, so both are tested again after them.
 */
#include "commands/errand.h"
#include "job/job_list.h"
#include "mainwin/clv_kvn_members.h"

#include "config/global_prop.h"
#include "config/kvn_cfg.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_env.h"
#include "config/kvn_version.h"
#include "control-bars/clv_ctrl.h"
#include "finalize/finalize_job_request.h"
#include "finalize/finalize_marker.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "hotkeys/signal_hotkey_run.h"
#include "platform/gui_call.h"
#include "remote/kvn_remote_ctrl.h"
#include "scanner/kvn_scanner_cfg.h"
#include "script/script_module.h"
#include "script/script_state.h"
#include "script/signal_command.h"
#include "settings/clv_settings.h"

#include <ctime>

// ---- opening ----

int clv_kvn::open_job(const std::string &file, clv_kvn_mode its_mode)
{
    // Tested before leave(), so that a wrong path does not cost the user the job that is open. An
    // empty path passes: it just closes the open job and gives 0.
    if (!file.empty() && !clv_exists(file.c_str()))
        return tell_error(
                   clv_strdup_printf(lang_get_string_fmt("kvn", "The job %s is not there"), file.c_str())
                       .c_str()),
               1;
    if (!leave())
        return 1;
    if (file.empty())
        return 0;
    if (!read_job(file))
        return 1;
    // A scan that broke off is remembered for its capture path only. Coming back to that job keeps
    // the mark, and it is told below; any other job clears it.
    if (job->capture != broke_off_in)
        broke_off_at = 0;
    kvn_env_cfg_set_str("LastJob", file.c_str());
    kvn_scanner_cfg_choose(kvn_scanner_cfg_get_last()); // a job begins with a real one
    load_hotkeys();

    mode = its_mode;
    tell(lang_get_string("scan_status", "Load scan job"), CLV_STATUS_DISPLAY | CLV_STATUS_WORK);
    finalize_job_opens(kvn_job_split_job_id(job->file), job->capture);
    script_module_set_job_capture_path(job->capture.c_str());
    kvn_script_signal_send({.name = "signal-kvn-job-changed", .sender = self});
    if (is_gone(self) || !job) // the pages can have questions of their own
        return 1;
    if (!clv_img_mng_get_store(img_mng)) // nobody may take it for a job without pages; why is told
        return close_job(), 1;
    if (mode == KVN_MODE_SCAN)
        set_up_scanner(true);
    if (is_gone(self) || !job)
        return 1;
    show_mode();
    view.turn_to_scan(top);
    tell_ready();
    // Comes after tell_ready, so that the broken off scan is the later of the two messages.
    if (broke_off_at)
        tell_end(status, SCAN_TO_JOB_BROKEN_OFF);
    clv_img_mng_remind(img_mng);
    kvn_script_signal_send("signal-workspace-load");
    // LastJob was set further up but is written out here, past the returns for a job that did not
    // open.
    kvn_env_cfg_write();
    if (job->opens_scan_tool && mode == KVN_MODE_SCAN)
        open_scan_tool();
    return 0;
}

// False: it cannot be opened, and the user has been told why.
bool clv_kvn::read_job(const std::string &file)
{
    // Logs the reason, tells the user and gives false, so that each check below can end with one
    // return.
    const auto refuse = [this, &file](const std::string &why) {
        LogPrint(LOG_TIME, "clv_kvn_open_job: ERROR >%s<: %s\n", file.c_str(), why.c_str());
        say("dlg_error", why.c_str());
        return false;
    };
    if (const std::string id = kvn_job_split_job_id(file); !id.empty() && finalize_active(id))
        return refuse(lang_get_string("kvn", "The job is being finalized. Open it again when that is done."));
    // Filled apart from `job` and assigned at the end, so that a refusal halfway leaves the window
    // without a job instead of with half of one.
    kvn_job next;
    next.file = file;
    next.capture = job_place_of(file).capture;
    if (next.capture.empty())
        return refuse(lang_get_string("kvn", "ERROR: Read job file"));
    if (!clv_is_dir(next.capture.c_str()))
        return refuse(clv_strdup_printf(
            lang_get_string_fmt("kvn", "ERROR: Job capture path %s doesn't exist"), next.capture.c_str()));
    next.files = kvn_cfg_gen_job_files_path(next.capture.c_str());
    if (next.files.empty())
        return refuse(lang_get_string("kvn", "ERROR: Read job dir info file"));
    constexpr int NEEDS_NEWER = 2;
    // Only this bit counts: a result of 3 refuses the job, a result of 1 lets it open. The debug
    // flag lifts the refusal.
    if (clv_job_check_version(next.capture) & NEEDS_NEWER &&
        !(global_prop.debug_flags & DEBUG_NO_JOB_VERSION_CONTROL))
        return refuse(lang_get_string("job-browser", "Created with a newer KVN version."));

    // Neither this record nor the properties below are a condition for opening. When one cannot be
    // read, its fields keep what kvn_job starts with.
    if (const auto record = kvn_cfg_read(gen_path({next.files, "job"}).c_str())) {
        next.id = kvn_cfg_id_get_str(record->root, "Job.JobId", "");
        next.name = kvn_cfg_id_get_str(record->root, "Job.JobName", "");
        clv_settings_set_templ_id(settings,
                                  kvn_cfg_id_get_str(record->root, "Job.JobTemplateId", "").c_str());
    }
    if (const auto properties = kvn_cfg_read(gen_path({next.files, "job-properties"}).c_str())) {
        const auto number = [&properties](const char *id) {
            return kvn_cfg_id_get_int(properties->root, id, 0);
        };
        next.delays.image = number("JobProperties.ImageDelayTime");
        next.delays.batch = number("JobProperties.BatchDelayTime");
        next.delays.batch_start = number("JobProperties.BatchStartDelayTime");
        next.opens_scan_tool = number("JobProperties.ScantoolOpenMode") == 1;
    }
    job = next;
    return true;
}

// ---- closing ----

bool clv_kvn::may_leave()
{
    // An empty reason is the go-ahead. The window is tested as well, since it can go away during
    // the wait, and then there is nobody left to tell.
    const auto is_free = [this] {
        const std::string why = signal_wait_for_turn(~unsigned{ACTIVE_WORK});
        if (!why.empty() && !is_gone(self))
            tell_info(why.c_str());
        return why.empty() && !is_gone(self);
    };
    if (!job)
        return !is_gone(self);
    // While the user is being asked, or pages get their last values, others may begin something.
    return is_free() && may_leave_hotkeys() && quick_scan.may_lose_pages() && clv_img_mng_leave(img_mng) &&
           is_free();
}

// False means that someone refused and the job is still open, or that the window went away while
// the job closed. Without a job there is nothing to close, and the result is true.
bool clv_kvn::leave()
{
    if (!may_leave())
        return false;
    if (job)
        quick_scan.lose_pages(); // as its user has agreed to
    close_job();
    return !is_gone(self);
}

void clv_kvn::end_job()
{
    if (!job)
        return;
    // The stop has to come before the wait, which ends when no scan is active in this capture path
    // any more. The wait holds a reference into `job`, so close_job must not run until it is over.
    drx_scan_stop(*engine);
    gui_call_while(engine.get(), [&capture = job->capture] { // its last pages come into the job
        activity_wait([&capture] { return !(activities(capture) & ACTIVE_SCAN); }, {});
    });
    clv_img_mng_stop(img_mng);
    close_job();
}

void clv_kvn::close_job()
{
    if (!job)
        return;
    quick_scan.close();
    if (!program_now()) // else it goes on with the next job
        signal_hotkey_set_stop();
    hear_scanner(false);
    scan_tool.close();
    save_settings();
    // From here on no job is open: the listeners to the signals below see that, and a close_job
    // called by one of them returns at once. What still needs the old paths takes them from
    // `closed`.
    const kvn_job closed = *std::exchange(job, std::nullopt);
    // The number of pages comes from img_mng, so this is done before the pages hear that the job
    // has changed.
    write_statistics(closed);
    if (global_prop.edip_user_script && !global_prop.start_remote_ctrl_server)
        kvn_remote_ctrl_stop(); // the scanner's panel has this job's keys
    mode = KVN_MODE_NONE;
    saved = {};
    scan_tool.keep({});
    taken_over.begin(nullptr);
    delays = {};
    script_module_set_job_capture_path(nullptr);
    kvn_script_signal_send({.name = "signal-kvn-job-changed", .sender = self});
    script_module_set_drx_par(nullptr, SLOT_MAIN);
    kvn_script_signal_send("signal-script-settings-init");
    // Stands before the test for the window, so that finalize learns of the closing even when the
    // window is gone.
    finalize_job_closes(kvn_job_split_job_id(closed.file), closed.capture);
    if (is_gone(self))
        return;
    load_hotkeys(); // none
    show_mode();
    tell_ready();
    kvn_script_signal_send("signal-workspace-load");
}

void clv_kvn::write_statistics(const kvn_job &closed) const
{
    if (!clv_img_mng_get_store(img_mng)) // its pages could not be opened
        return;
    const auto file = kvn_cfg_new(gen_path({closed.capture, "job", "job"}).c_str(), LOCK_MODE_WRITE);
    // A record that could not be read is not written back, as its other entries could be lost that
    // way.
    if (!file || file->read_error) {
        LogPrint(LOG_TIME, "clv_kvn_close_job: WARNING open job file of >%s<\n", closed.capture.c_str());
        return;
    }
    kvn_cfg_id_set_int(file->root, "Job.ImageCount", clv_img_mng_images_avail(img_mng));
    kvn_cfg_id_set_int(file->root, "Job.JobModificationTime", static_cast<int>(time(nullptr)));
    kvn_cfg_id_set_int(file->root, "Job.KvnVersionId", KVN_RELEASE);
    kvn_cfg_id_set_str(file->root, "Job.ModifiedWithKvnVersion", KVN_VERSION);
    kvn_cfg_write(*file);
}

// The buttons of the window follow what can be done now.
void clv_kvn::show_mode()
{
    // Runs after each change of `mode`. A viewer gets the finalize and template buttons, scanning
    // adds settings and hotkeys, and without a job all four are off.
    script_signal_set_default_state(mode == KVN_MODE_SCAN     ? STATE_SCAN_READY
                                    : mode == KVN_MODE_VIEWER ? STATE_VIEWER
                                                              : STATE_JOB_MODE);
    // One of the two hide bits is enough to keep the settings away, even while scanning.
    gtk_widget_set_visible(settings, mode == KVN_MODE_SCAN &&
                                         !(global_prop.disable_mask & (HIDE_SETTINGS | HIDE_CONTROL_BARS)));
    gtk_widget_set_visible(hotkey_row, mode == KVN_MODE_SCAN);
    clv_ctrl_set_flags(control_bars, CTRL_KVN, mode != KVN_MODE_NONE, KVN_CTRL_FINALIZE | KVN_CTRL_TEMPLATE);
    clv_ctrl_set_flags(control_bars, CTRL_KVN, mode == KVN_MODE_SCAN, KVN_CTRL_SETTINGS | KVN_CTRL_HOTKEY);
    set_title();
}
