#include "mainwin/clv_kvn_members.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "hotkeys/clv_hotkey_box.h"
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
    if (!hotkeys)
        return;
    if (hotkey_dialog) // it edits those of the job before
        gtk_widget_destroy(hotkey_dialog);
    const std::string file = job ? hotkey_file_of(*job) : "";
    if (!clv_exists(file.c_str()))
        hotkeys->set({HOTKEY_APP_KVN, {}});
    else if (!hotkeys->load(file.c_str()))
        say("dlg_error", lang_get_string("kvn", "ERROR: open hotkey-file"));
    show_hotkeys();
}

void clv_kvn::show_hotkeys() { hotkey_buttons = init_hotkey_box(hotkey_row, hotkey_buttons, *hotkeys); }

bool clv_kvn::may_leave_hotkeys() const
{
    return clv_hotkey_dialog_leave(GTK_WIDGET(top)) && clv_hotkey_dialog_leave(tool_top) &&
           clv_hotkey_dialog_leave(quick_scan_top);
}

int clv_kvn::edit_hotkeys(const char *message)
{
    if (!job || !hotkeys)
        return tell_info(lang_get_string("kvn", "INFO: no job loaded")), 1;
    GtkWidget *const dialog = clv_hotkey_dialog_open(
        GTK_WIDGET(top), *hotkeys, hotkey_file_of(*job), HOTKEY_APP_KVN, [this] { show_hotkeys(); }, message);
    if (!hotkey_dialog) {
        hotkey_dialog = dialog;
        g_signal_connect(dialog, "destroy", G_CALLBACK(gtk_widget_destroyed), &hotkey_dialog);
    }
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
