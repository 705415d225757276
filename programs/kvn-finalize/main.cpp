/*
 * Runs the finalize queue in a window of its own. The options are read before anything is opened;
 * then a running instance, a missing display or a failed environment ends the program early.
 * run_window() makes the queue, ties its closing to the user's answer or to signal-kvn-exit, and
 * stays in the main loop until that is left. The teardown follows a fixed order: signals, window,
 * remaining widgets, environment.
 */
#include "commands/app_running.h"
#include "config/global_prop.h"
#include "config/kvn_home.h"
#include "dialog/app_running_widget.h"
#include "dialog/kvn_gtk.h"
#include "dialog/widget_class.h"
#include "foundation/clv_args.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "image/magick_limits.h"
#include "script/script_signal.h"
#include "script/signal_command.h"
#include "script/signal_properties.h"
#include "start/kvn_start.h"
#include "windows/clv_finalize.h"
#include "windows/clv_setup.h"
#include "windows/finalize_window.h"
#include "windows/kvn_debug.h"

#include <cstring>

// The finalize queue as a program of its own: jobs go on while the main program is closed.

namespace
{

constexpr char USAGE[] =
    R"(kvn-finalize - the queue of jobs that are made into their files, while the main program may be closed

kvn-finalize [options]
  -shutdown                 hibernate after the last job
  -start-finalize-auto-off  waiting jobs start only when asked to
  -error-collection-mode    go on after the error of a page, and report all at the end
  -dravex-drive directory   where the data of the programs lies
  -dbg-printf               print what helps to find a fault
  -help
)";

enum option { END, NONE, LIST, HELP, SHUTDOWN, AUTO_OFF, COLLECT_ERRORS, UNIX_TEST, DEBUG, DRIVE };
constexpr name_id OPTIONS[] = {
    {"-list", LIST},
    {"/h", HELP},
    {"-h", HELP},
    {"-help", HELP},
    {"-shutdown", SHUTDOWN},
    {"-start-finalize-auto-off", AUTO_OFF},
    {"-error-collection-mode", COLLECT_ERRORS},
    {"-finalize-unix-test", UNIX_TEST}, // it is what always runs here
    {"-dbg-printf", DEBUG},
    {"-dravex-drive", DRIVE},
};

// False: the program ends.
bool read_options(arg_cursor arguments, bool &hibernate)
{
    std::string value;
    while (arguments.left())
        switch (check_argv_str_to_num(arguments, OPTIONS, NONE)) {
        case SHUTDOWN: hibernate = true; break;
        case AUTO_OFF: global_prop.start_finalize_auto = false; break;
        case COLLECT_ERRORS: global_prop.error_collection_mode = true; break;
        case UNIX_TEST: break;
        case DEBUG: dbg_printf_on(true); break;
        // Takes a value that is dropped, so that it is not read as the next option; without one
        // the options count as wrong.
        case LIST:
            if (argv_get_str(arguments, value) != ARGV_OK)
                return false;
            break;
        case DRIVE:
            if (argv_get_str(arguments, value) != ARGV_OK)
                return false;
            kvn_set_dravex_drive(value.c_str());
            break;
        // Help and unknown words end here alike: false makes main() print the usage.
        default: return false;
        }
    return true;
}

void run_window(bool hibernate)
{
    // Hidden in the main program, whose open job it would end.
    kvn_script_signal_enable("signal-finalize-shutdown-after-finalize", true);
    GtkWidget *top = finalize_window_new();
    GtkWidget *queue = finalize_window_queue(top);
    // The window's close button and signal-kvn-exit share this question, and the program goes on
    // unless the answer is yes. The handlers keep copies of the lambda, so it holds both pointers
    // by value.
    const auto close = [top, queue] {
        if (clv_finalize_ask(queue, lang_get_string("finalize", "Exit Y/N ?")))
            misc_destroy();
    };
    // True tells GTK that the event is dealt with, or it would destroy the window itself, even
    // after a no.
    on_event(top, "delete-event", [close](GdkEvent *) { return close(), true; });
    // The message quick leaves without the question; no message, or another one, asks.
    const auto exit = [close](const script_signal_call &call) {
        if (call.message && strcmp(call.message, "quick") == 0)
            misc_destroy();
        else
            close();
    };
    kvn_script_signal_follow(top, {{"signal-kvn-exit", exit}});
    set_app_running_widget(top);
    common_debug_init(top);
    gtk_widget_show(top);
    if (hibernate) // later: a message box from before the main loop would outlive the end of the session
        kvn_script_signal_send({.name = "signal-finalize-hibernation-after-finalize",
                                .message = "1",
                                .origin = SIGNAL_FROM_PROGRAM | SIGNAL_NO_WAIT});
    kvn_gtk_main();
    // The handlers use the queue within the window, so they go before it does.
    kvn_script_signal_rem_obj(top);
    gtk_widget_destroy(top);
    widgets_end(); // waits for a running job, which ends at its next command
}

} // namespace

int main(int argc, char **argv)
{
    bool hibernate = false;
    // The wish to hibernate is carried on as a flag, because its signal is sent once the window is
    // there.
    if (!read_options(arg_cursor(argc, argv), hibernate)) {
        fputs(USAGE, stdout);
        return 0;
    }
    if (app_running(FINALIZE_WINDOW_NAME, true))
        return 0;
    // Set before GTK and the window start, so that it holds for whatever they set up.
    global_prop.finalize_standalone = true;
    if (!kvn_gtk_init(&argc, &argv)) {
        fputs("kvn-finalize needs a display\n", stderr);
        return 1;
    }
    magick_limits();
    if (!kvn_read_env({.log_variable = "FINALIZE_LOG_FILE",
                       .setup = dialog_setup,
                       .save_crash_log = [] { kvn_debug_save_crash_log("FINALIZE_LOG_FILE"); },
                       .ask_in_main_loop = true}))
        return 1;
    kvn_env_cfg_open("KVN_FINALIZE_CFG_FILE");
    run_window(hibernate);
    kvn_env_deinit();
    kvn_env_free();
    return 0;
}
