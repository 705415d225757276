/*
 * Reads the command line, then either passes the wanted scanner to an instance that already runs
 * or opens one scan window and stays in the GTK loop until that ends. Main keeps a strict order:
 * options and the search for a running instance come before GTK, and GTK, environment,
 * configuration and scanner library are set up before the window. A scanner given as an option
 * wins over the stored one. After the window the parts are taken down one after the other, with
 * the exiting flag set first.
 */
#include "commands/app_running.h"
#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "config/kvn_version.h"
#include "control-bars/clv_ctrl.h"
#include "dialog/app_running_widget.h"
#include "dialog/kvn_gtk.h"
#include "foundation/clv_args.h"
#include "foundation/clv_sym_file.h"
#include "foundation/name_table.h"
#include "quickscan/clv_quick_scan.h"
#include "scanner/drx_req.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "start/kvn_start.h"
#include "windows/clv_setup.h"
#include "windows/kvn_debug.h"

#include <optional>

// Quick scan: a page on the glass, one key, and it is a file. No jobs.

namespace
{

constexpr char USAGE[] = R"(quickscan - scans from the glass straight into files, without a job

Usage:
quickscan [options]

Options:
------------------------------------------------------
-host           ip[:port]
-proxy          ip[:port]
-tmpdir         image_tmpdir
-cfg            config_file_name
-displays x y   display x * y images
)";

// END, NONE and HELP have no case of their own in read_options, so they all lead to the usage.
enum option { END, NONE, HOST, PROXY, DIRECTORY, BATCH_SCAN, DISPLAYS, HOTKEY_FILE, HELP, SETTINGS };
// Several words may share a number: -ip does the same as -host.
constexpr name_id OPTIONS[] = {
    {"-host", HOST},
    {"-ip", HOST},
    {"-proxy", PROXY},
    {"-tmpdir", DIRECTORY},
    {"-batch-scan", BATCH_SCAN},
    {"-displays", DISPLAYS},
    {"-hotkey-file", HOTKEY_FILE},
    {"/h", HELP},
    {"-h", HELP},
    {"-help", HELP},
    {"-cfg", SETTINGS},
};

// Without -displays one image is shown, in one column and one row.
struct quickscan_options {
    std::string host, proxy, directory, hotkey_file, settings;
    bool batch_scan = false;
    int columns = 1, rows = 1;
};

// Nothing: the usage is wanted, or needed.
std::optional<quickscan_options> read_options(arg_cursor arguments)
{
    quickscan_options options;
    while (arguments.left()) {
        // Points to the member that takes the option's value, which is read once below the switch.
        // Options without a single text as their value use continue to pass that by.
        std::string *text = nullptr;
        switch (check_argv_str_to_num(arguments, OPTIONS, NONE)) {
        case HOST: text = &options.host; break;
        case PROXY: text = &options.proxy; break;
        case DIRECTORY: text = &options.directory; break;
        case HOTKEY_FILE: text = &options.hotkey_file; break;
        case SETTINGS: text = &options.settings; break;
        case BATCH_SCAN: options.batch_scan = true; continue;
        case DISPLAYS:
            // Two numbers follow, columns first: "-displays 3 2" gives three columns and two rows.
            // If either cannot be read, the whole command line is refused.
            if (argv_get_int(arguments, options.columns) != ARGV_OK ||
                argv_get_int(arguments, options.rows) != ARGV_OK)
                return std::nullopt;
            continue;
        default: return std::nullopt;
        }
        if (argv_get_str(arguments, *text) != ARGV_OK)
            return std::nullopt;
    }
    return options;
}

// As it was used last, or is in the setup of the programs.
kvn_scanner_cfg find_scanner(const quickscan_options &options)
{
    // The stored setting counts first; the environment variable is handed over as the value to use
    // in its place.
    const auto stored = [](const char *id, const char *variable) {
        const std::string otherwise = kvn_env_get(variable);
        return kvn_env_cfg_get_str(id, otherwise.c_str());
    };
    kvn_scanner_cfg scanner;
    scanner.name = stored("Scanner.Name", "DEFAULT_SCANNER_NAME");
    scanner.host = stored("Scanner.Host", "DEFAULT_SCANNER");
    scanner.proxy = stored("Scanner.Proxy", "DEFAULT_PROXY");
    // Host and proxy are replaced one by one, so with -host alone the stored proxy stays in use.
    // The name stays the stored one too.
    if (!options.host.empty())
        scanner.host = options.host;
    if (!options.proxy.empty())
        scanner.proxy = options.proxy;
    return scanner;
}

void run_window(const quickscan_options &options)
{
    GtkWidget *const top = clv_quick_scan_top_new(true);
    GtkWidget *const quick_scan = clv_quick_scan_top_get_quick_scan_win(top);
    // The window can be destroyed before the loop starts, in the loop or after it, and this flag
    // is how the code below knows. The handler holds a reference to it, so the window has to be
    // gone before this function returns.
    bool is_open = true;
    on_signal(top, "destroy", [&is_open] {
        is_open = false;
        misc_destroy();
    });
    common_debug_init(top);
    clv_quick_scan_set_scanner(quick_scan, find_scanner(options));
    clv_quick_scan_set_capture_path(quick_scan, options.directory);
    clv_quick_scan_set_displays(quick_scan, options.columns, options.rows);
    clv_quick_scan_set_hotkey_file(quick_scan, options.hotkey_file);
    if (options.batch_scan)
        clv_quick_scan_set_scan_ctrl_flag(quick_scan, true, SCAN_CTRL_BATCH);
    gtk_widget_show(top);
    set_app_running_widget(top);
    clv_quick_scan_setup(quick_scan);
    // A window closed during its setup has already sent its destroy signal, and nothing would be
    // left to end the loop.
    if (is_open)
        kvn_gtk_main();
    // The loop can also end while the window is still there; destroying it a second time has to be
    // avoided.
    if (is_open)
        gtk_widget_destroy(top);
    widgets_end();
}

} // namespace

int main(int argc, char **argv)
{
    const auto options = read_options(arg_cursor(argc, argv));
    // A wrong option and a call for help end alike: the usage on standard output and the status 0.
    if (!options) {
        fputs(USAGE, stdout);
        return 0;
    }
    // The message goes out only when a host was given; a proxy alone changes nothing in the
    // running instance.
    if (app_running("ClvQuickScan", true)) { // it goes on with the scanner that is wanted now
        kvn_scanner_cfg wanted;
        wanted.host = options->host;
        wanted.proxy = options->proxy;
        if (!wanted.host.empty())
            app_command_send("ClvQuickScan", "signal-pad-setup-scanner " + clv_quick_scan_message_of(wanted));
        return 0;
    }
    if (!kvn_gtk_init(&argc, &argv)) {
        fputs("quickscan needs a display\n", stderr);
        return 1;
    }
    if (!kvn_read_env({.log_variable = "QUICK_SCAN_LOG_FILE", .setup = dialog_setup, .save_crash_log = [] {
                           kvn_debug_save_crash_log("QUICK_SCAN_LOG_FILE");
                       }}))
        return 1;
    // kvn_env_cfg_open takes the name of a variable and not a path, so the file from -cfg is first
    // put into a variable of its own.
    if (!options->settings.empty())
        kvn_env_volatile_set(SYM_PATH, "QUICK_SCAN_OWN_CFG_FILE", options->settings.c_str());
    kvn_env_cfg_open(options->settings.empty() ? "QUICK_SCAN_CFG_FILE" : "QUICK_SCAN_OWN_CFG_FILE");
    drx_init((std::string("Quickscan ") + KVN_VERSION).c_str());
    // Off unless the configuration sets it, which is why the configuration has to be open by now.
    global_prop.edip_user_script = kvn_env_cfg_get_int("KvnProperties.EdipUserScriptTest", 0) != 0;
    if (global_prop.edip_user_script)
        kvn_make_remote_ctrl("Scanner.Host");
    run_window(*options);
    global_prop.exiting = true;
    kvn_env_deinit();
    drx_de_init();
    kvn_script_signal_deinit();
    kvn_script_deinit_module();
    kvn_env_free();
    return 0;
}
