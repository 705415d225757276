#include "commands/app_running.h"
#include "commands/user_talk.h"
#include "dialog/app_running_widget.h"
#include "dialog/clv_dialog.h"
#include "dialog/kvn_gtk.h"
#include "foundation/lang.h"
#include "script/signal_command.h"
#include "start/kvn_start.h"
#include "user-windows/clv_login.h"
#include "users/modes.h"
#include "windows/clv_setup.h"

// The setup of a workstation: language, scanner, directories. Never beside the main program, which would not
// see the changes and could write over them.

int main(int argc, char **argv)
{
    if (const std::string_view option = argc > 1 ? argv[1] : ""; option == "-h" || option == "-help") {
        puts(
            "kvn-setup\nSets the language, the scanner and the directories of this workstation. No options.");
        return 0;
    }
    const bool has_display = kvn_gtk_init(&argc, &argv);
    if (!kvn_read_env({.log_variable = "SETUP_LOG_FILE"}))
        return 1;
    if (app_running("ClvKorvane", true)) {
        user_message(lang_get_string("setup", "Korvane is open. Please close it first: it would not see the "
                                              "changes, and could write over them."));
        return 0;
    }
    if (!has_display) {
        fputs("kvn-setup needs a display\n", stderr);
        return 1;
    }
    if (modes_check_enabled() &&
        clv_login(nullptr, LOGIN_MAY_CANCEL) != LOGIN_DONE) // his rights hold here, too
        return 0;
    // The settings of the main program stay closed: the dialog writes into them.
    GtkWidget *const setup = clv_setup_new(false);
    kvn_script_signal_follow(setup, {{"signal-kvn-exit", [] { misc_destroy(); }}});
    gtk_window_set_position(GTK_WINDOW(setup), GTK_WIN_POS_CENTER);
    set_app_running_widget(setup);
    clv_dialog_run(setup);
    gtk_widget_destroy(setup);
    widgets_end();
    kvn_env_deinit();
    kvn_env_free();
    return 0;
}
