#include "job/job_place.h"
#include "korvane_options.h"
#include "previous_templates.h"
#include "script/signal_properties.h"

#include "commands/app_running.h"
#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "config/kvn_version.h"
#include "dialog/app_running_widget.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_top.h"
#include "dialog/icon.h"
#include "dialog/kvn_gtk.h"
#include "finalize/finalize_marker.h"
#include "foundation/clv_file.h"
#include "foundation/clv_info.h"
#include "foundation/log.h"
#include "foundation/status_text.h"
#include "foundation/tesseract_lang.h"
#include "hotkeys/clv_midi_select.h"
#include "hotkeys/hotkey_bindings.h"
#include "hotkeys/midi_devices.h"
#include "image/magick_limits.h"
#include "mainwin/clv_kvn.h"
#include "mainwin/scanner_cache.h"
#include "naming/clv_index_print.h"
#include "remote/kvn_remote_ctrl.h"
#include "scanner/drx_req.h"
#include "script/script_module.h"
#include "script/script_record.h"
#include "script/script_signal.h"
#include "script/signal_command.h"
#include "settings/clv_device_finder.h"
#include "start/kvn_start.h"
#include "windows/clv_script_signal_test.h"
#include "windows/clv_setup.h"
#include "windows/kvn_debug.h"

#include <csignal>

// The main program: jobs are scanned, looked at, corrected and handed over to finalize.

namespace
{

constexpr char WINDOW_NAME[] = "ClvKorvane";

// ---- lists for the manual, which need no display ----

int print(const korvane_options &options)
{
    FILE *const file = options.output.empty() ? stdout : fopen(options.output.c_str(), "w");
    if (!file) {
        fprintf(stderr, "Korvane: %s cannot be written\n", options.output.c_str());
        return 1;
    }
    switch (options.print) {
    case korvane_options::STATUS_TEXTS: status_print_msg(file); break;
    case korvane_options::INDEX_LIST: index_print_index_list(file, INDEX_PRINT_SPREADSHEET); break;
    case korvane_options::SIGNALS: kvn_script_print_signal_list(file); break;
    case korvane_options::ICONS: icon_list(file); break;
    case korvane_options::TESSERACT_LANGUAGES:
        if (bool first_start; !kvn_env_init_def(first_start))
            return 1;
        generate_tesseract_lang_list_file(file, kvn_env_get_tools().path_tesseract_tessdata.c_str());
        break;
    default: fputs(KORVANE_USAGE, file);
    }
    return file == stdout ? fflush(file) != 0 : fclose(file) != 0;
}

// ---- what is there at the start, as the user has it in his settings ----

void open_first_job(GtkWidget *kvn, const std::string &wanted)
{
    enum { LAST_JOB = 2, EDIT_LAST_JOB = 3, NEW_JOB = 4, BROWSER = 5, VIEW_LAST_JOB = 6 };
    if (!wanted.empty())
        return (void)clv_kvn_open_job(kvn, wanted, KVN_MODE_SCAN);
    const int action = kvn_env_cfg_get_int("KvnProperties.KvnStartup", 0);
    if (action == NEW_JOB || action == BROWSER)
        return (void)kvn_script_signal_send(action == NEW_JOB ? "signal-kvn-job-create"
                                                              : "signal-kvn-job-select");
    const std::string last = kvn_env_cfg_get_str("LastJob", ""), id = kvn_job_split_job_id(last);
    if (last.empty() || !clv_exists(last.c_str()) || (!id.empty() && finalize_active(id)))
        LogPrint(LOG_TIME, "kvn_main: no last job >%s<\n", last.c_str());
    else if (action == LAST_JOB || action == VIEW_LAST_JOB)
        clv_kvn_open_job(kvn, last, action == LAST_JOB ? KVN_MODE_SCAN : KVN_MODE_VIEWER);
    else if (action == EDIT_LAST_JOB)
        kvn_script_signal_send("signal-kvn-job-edit");
}

GtkWidget *open_window()
{
    GtkWidget *const top = clv_top_new(1280, 800);
    gtk_widget_set_name(top, "ClvKvnTop");
    common_debug_init(top);
    clv_info_set_internal_msg_cb([top](int kind, const char *text) {
        constexpr const char *ICONS[] = {nullptr, "dlg_info", "dlg_warning", "dlg_error", "dlg_error"};
        if (kind > 0 && kind < static_cast<int>(std::size(ICONS)))
            clv_status_msg(top, icon_get(ICONS[kind]), text);
        return 0;
    });
    GtkWidget *const kvn = clv_kvn_new(GTK_WINDOW(top));
    gtk_container_add(GTK_CONTAINER(top), kvn);
    on_event(top, "delete-event", [kvn](GdkEvent *) {
        clv_kvn_exit(kvn);
        return true; // the end of the main loop takes it away
    });
    clv_device_finder_listen(kvn);
    kvn_script_signal_listen(top, {{"signal-kvn-import-previous-templates",
                                    [] {
                                        import_previous_templates(true);
                                        kvn_script_signal_send("signal-script-templ-list-changed");
                                    }},
                                   {"signal-kvn-midi-select", [top] {
                                        clv_midi_select_run(top, KVN_ENV.path_kvn_midi_devices.c_str());
                                    }}});
    gtk_widget_show(kvn);
    gtk_widget_show(top);
    set_app_running_widget(top);
    return top;
}

void run(const korvane_options &options)
{
    GtkWidget *const top = open_window(), *const kvn = gtk_bin_get_child(GTK_BIN(top));
    const widget_hold held = hold_widget(top);
    clv_kvn_close_job(kvn);
    for (int i = 0; i < options.signal_tests; ++i)
        gtk_widget_show_all(clv_script_signal_test_new());
    if (global_prop.start_remote_ctrl_server)
        kvn_remote_ctrl_start();
    midi_monitor_init(hotkey_db_midi_event);
    midi_devices_load_file(KVN_ENV.path_kvn_midi_devices.c_str());
    kvn_script_signal_send("signal-kvn-login", "0x00000001");
    const auto goes_on = [] { return !global_prop.exiting && !global_prop.exit_requested; };
    if (goes_on()) {
        open_first_job(kvn, options.job);
        if (options.random_test)
            kvn_script_signal_random_test();
        if (!options.signal_file.empty())
            kvn_script_signal_file_test(options.signal_file.c_str());
    }
    if (goes_on()) // it may have been ended while it connected
        kvn_gtk_main();
    midi_monitor_deinit();
    gtk_widget_destroy(top);
    widgets_end();
    clv_info_set_internal_msg_cb({});
}

} // namespace

int main(int argc, char **argv)
{
    const korvane_options options = korvane_options_read(argc, argv);
    if (options.print == korvane_options::NOTHING && !global_prop.test_scan && app_running(WINDOW_NAME, true))
        return 0;
    kvn_print_version_ids();
    if (options.print != korvane_options::NOTHING)
        return print(options);
    if (!options.theme.empty()) {
        std::string theme = options.theme;
        char *files[] = {theme.data(), nullptr};
        gtk_rc_set_default_files(files);
    }
    if (!kvn_gtk_init(&argc, &argv)) {
        fputs("Korvane needs a display\n", stderr);
        return 1;
    }
    magick_limits();
    if (!kvn_read_env({.log_variable = "KVN_LOG_FILE",
                       .log_to_stdout = options.log_to_stdout,
                       .setup = dialog_setup,
                       .save_crash_log = [] { kvn_debug_save_crash_log("KVN_LOG_FILE"); }}))
        return 1;
    kvn_env_cfg_open("KVN_CFG_FILE");
    kvn_env_cfg_set_int("DebugFlags.PedanticMode", global_prop.pedantic);
    drx_init((std::string("Korvane 64Bit - ") + KVN_VERSION).c_str());
    if (options.crash)
        raise(SIGSEGV);
    if (!global_prop.edip_user_script)
        global_prop.edip_user_script = kvn_env_cfg_get_int("KvnProperties.EdipUserScriptTest", 0) != 0;
    if (global_prop.edip_user_script)
        kvn_make_remote_ctrl();
    import_previous_templates(false);
    run(options);
    global_prop.exiting = true;
    kvn_connect_clear_cache();
    kvn_env_deinit();
    drx_de_init();
    kvn_script_signal_deinit();
    kvn_script_deinit_module();
    kvn_env_free();
    return 0;
}
