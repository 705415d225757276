/*
 * Ties the hotkeys to the open job: they are loaded from and edited in one file among the job's
 * files, and hotkey dialogs that are still open have a say before the job is left.
 */
#include "mainwin/clv_kvn_members.h"

#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "hotkeys/clv_hotkey_dialog.h"
#include "hotkeys/clv_signal_hotkey.h"
#include "script/signal_command.h"

// The hotkeys of the open job, and the user's own side bars and menus.

namespace
{

std::string hotkey_file_of(const kvn_job &job) { return gen_path({job.files, "kvn-hotkeys"}); }

} // namespace

void clv_kvn::load_hotkeys()
{
    // Runs on closing, too: without a job the empty path takes the place of the file, so the keys
    // of the closed job do not stay.
    if (hotkeys && !hotkeys->load(job ? hotkey_file_of(*job) : ""))
        say("dlg_error", lang_get_string("kvn", "ERROR: open hotkey-file"));
}

bool clv_kvn::may_leave_hotkeys() const
{
    // The first dialog that refuses ends the asking, and the windows after it are not asked.
    return clv_hotkey_dialog_leave(GTK_WIDGET(top)) && clv_hotkey_dialog_leave(scan_tool.top()) &&
           clv_hotkey_dialog_leave(quick_scan.top());
}

int clv_kvn::edit_hotkeys(const char *message)
{
    if (!job || !hotkeys)
        return tell_info(lang_get_string("kvn", "INFO: no job loaded")), 1;
    hotkeys->edit(hotkey_file_of(*job), message);
    return 0;
}

std::vector<signal_command> clv_kvn::hotkey_commands()
{
    using call = const script_signal_call &;
    return {
        {"signal-hotkey-edit", [this](call now) { return edit_hotkeys(now.message); }},
        {"signal-sidebar-edit",
         [this](call now) {
             std::string editor;
             now.read({msg_request::str("editor", editor)});
             clv_signal_hotkey_open(GTK_WIDGET(top), editor);
         }},
    };
}
