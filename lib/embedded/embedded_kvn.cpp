/*
 * Carries what scripts ask for over to the GUI thread and brings back plain results. A function
 * that needs an answer presets a local to the value that means "not done", lets a lambda on the
 * GUI thread fill it through gui_call, and returns it, so a call that was given up needs no check
 * of its own. The variables of the job go through with_job_vars, which opens their file at the
 * first use and keeps it in job_vars. embedded_job_vars_close writes and drops that object, so
 * that the next access opens the file of whichever job is open by then.
 */
#include "embedded/embedded_kvn.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_env.h"
#include "config/kvn_version.h"
#include "dialog/clv_ask.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/gui_call.h"
#include "platform/stop.h"
#include "scanner/drx_encode.h"
#include "script/script_module.h"
#include "script/script_signal_send.h"
#include "script/signal_call.h"
#include "windows/embedded_dialog.h"

namespace
{

// The window is looked up inside the lambda, because it belongs to the GUI thread and may have
// gone by the time the call gets there. The result stays 1 without a window.
int send_to_window(const char *signal, const char *message, const std::stop_token &stop)
{
    int result = 1;
    gui_call(
        [&] {
            if (embedded_dialog_window())
                result = kvn_script_signal_send(
                    {.name = signal, .message = message, .origin = SIGNAL_FROM_SCRIPT});
        },
        stop);
    return result;
}

// ---- variables of the job ----

std::shared_ptr<kvn_cfg> job_vars; // null: no script has asked since the job was opened. Of the GUI thread

// Leaves job_vars null where it fails, which with_job_vars takes as "not done".
void open_job_vars()
{
    const std::string job = script_module_get_job_capture_path(),
                      folder = job.empty() ? "" : kvn_cfg_gen_job_files_path(job.c_str(), "embedded");
    // The folder is empty without a job. It is created before the file is opened in it.
    if (folder.empty() || cre_dir(nullptr, folder.c_str()) != CRE_DIR_OK)
        return;
    const std::string path = gen_path({folder, "saved-var.kvn-cfg"});
    job_vars = kvn_cfg_new(path.c_str(), LOCK_MODE_NONE);
    if (job_vars && job_vars->read_error) { // writing would replace what cannot be read
        LogPrint(LOG_TIME, "The variables of the job's scripts cannot be read: >%s<\n", path.c_str());
        // Dropped, so that nothing is saved over the file. The next access tries to read it again.
        job_vars = nullptr;
    }
}

// False: not done.
bool with_job_vars(const std::stop_token &stop, const std::function<bool(kvn_cfg &vars)> &work)
{
    bool done = false;
    gui_call(
        [&] {
            // Tried at each access until it succeeds: a script that asked too early gets its
            // variables once a job is open.
            if (!job_vars)
                open_job_vars();
            if (job_vars)
                done = work(*job_vars);
        },
        stop);
    return done;
}

} // namespace

int KvnIfJobOpen(const std::stop_token &stop)
{
    // A call that is stopped before the GUI thread gets to it reads as "no job".
    int open = 0;
    gui_call([&] { open = !script_module_get_job_capture_path().empty(); }, stop);
    return open;
}

int KvnSingleScan(const std::stop_token &stop)
{
    return embedded_send([&stop] { return send_to_window("signal-kvn-single-scan", nullptr, stop); }, stop);
}

std::string KvnGetScannerID(const std::stop_token &stop)
{
    std::string id;
    gui_call(
        [&] {
            // Without the window the id stays empty, which lua_give hands to a script as nil.
            if (embedded_dialog_window())
                id = kvn_env_cfg_get_str("KvnProperties.ScannerId", "");
        },
        stop);
    return id;
}

int KvnSelectScanner(const char *id, const std::stop_token &stop)
{
    const std::string message = drx_encode_querry_fmt_strdup('&', {{"ScannerId", id}, {"connect", "yes"}});
    return send_to_window("signal-kvn-scanner-select", message.c_str(), stop);
}

int KvnCheckVersion(int wanted, const std::stop_token &stop)
{
    constexpr int another_count = 6000000; // versions were not always counted like this one
    // The installed version itself and older ones pass, and so do numbers from 6000000 on. Only
    // what lies between, up to 5999999, is refused.
    if (wanted <= KVN_VERSION_ID || wanted >= another_count)
        return 1;
    const kvn_version version = kvn_split_version(wanted);
    const std::string why = clv_strdup_printf(
        "%s\n%s %s\n%s %s.%s.%s",
        lang_get_string("common", "This function can only be performed with a newer version of KVN."),
        lang_get_string("common", "Installed version:"), KVN_VERSION,
        lang_get_string("common", "Minimum required version:"), version.major.c_str(), version.minor.c_str(),
        version.patch.c_str());
    gui_call([&] { clv_status_msg(embedded_dialog_window(), nullptr, why.c_str(), {.stop = stop}); }, stop);
    return 0;
}

int KvnMiscSleep(int seconds, const std::stop_token &stop)
{
    // The wait takes the token, so that a long pause need not hold up a script that is to end. The
    // result is 0 in either case.
    stop_wait(stop, std::chrono::seconds(seconds));
    return 0;
}

int KvnIoJobVarSaveInt(const char *name, int64_t value, const std::stop_token &stop)
{
    // with_job_vars gives true for done, and scripts expect 0 for it, hence the negation here and
    // in the functions below.
    return !with_job_vars(
        stop, [&](kvn_cfg &vars) { return kvn_cfg_id_set_int64(vars.root, name, value) == KVN_CFG_OK; });
}

int KvnIoJobVarSaveStr(const char *name, const char *text, const std::stop_token &stop)
{
    return !with_job_vars(
        stop, [&](kvn_cfg &vars) { return kvn_cfg_id_set_str(vars.root, name, text) == KVN_CFG_OK; });
}

int64_t KvnIoJobVarReadInt(const char *name, int64_t otherwise, const std::stop_token &stop)
{
    // Stays as it is when there are no variables to read from, so a script cannot tell that from a
    // missing variable.
    int64_t value = otherwise;
    with_job_vars(stop, [&](kvn_cfg &vars) {
        value = kvn_cfg_id_get_int64(vars.root, name, otherwise);
        return true;
    });
    return value;
}

std::optional<std::string> KvnIoJobVarReadStr(const char *name, const char *otherwise,
                                              const std::stop_token &stop)
{
    // `otherwise` must not be null, as a string is made of it.
    std::string value = otherwise;
    const bool read = with_job_vars(stop, [&](kvn_cfg &vars) {
        value = kvn_cfg_id_get_str(vars.root, name, otherwise);
        return true;
    });
    // An empty text that was read is given as an empty text. If nothing could be read, "a" as
    // `otherwise` gives "a", but an empty `otherwise` gives nullopt, which becomes nil in the
    // script.
    return read || !value.empty() ? std::optional(value) : std::nullopt;
}

int KvnIoJobVarFlush(const std::stop_token &stop)
{
    return !with_job_vars(stop, [](kvn_cfg &vars) { return kvn_cfg_write(vars) == 0; });
}

// Works on job_vars directly, without gui_call, so it must be called on the GUI thread. The object
// was made with its path, so the job may have changed already. If writing fails, the object is
// dropped all the same, and the next job does not get these variables.
void embedded_job_vars_close()
{
    if (job_vars && kvn_cfg_write(*job_vars) != 0)
        LogPrint(LOG_TIME, "The variables of the job's scripts cannot be written\n");
    job_vars = nullptr;
}
