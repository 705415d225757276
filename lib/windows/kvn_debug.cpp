#include "windows/kvn_debug.h"

#include "commands/user_talk.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_popup.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/widget_class.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/min_lex.h"
#include "foundation/speed_log.h"
#include "hotkeys/clv_hotkey_edit.h"
#include "hotkeys/clv_signal_hotkey.h"
#include "hotkeys/hotkey_misc.h"
#include "hotkeys/signal_hotkey_run.h"
#include "naming/clv_index_print.h"
#include "parameters/drx_par.h"
#include "parameters/drx_script.h"
#include "platform/process.h"
#include "platform/replace_file.h"
#include "scanner/drx_encode.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "script/signal_command.h"
#include "settings/clv_device_finder.h"
#include "settings/scanner_info.h"
#include "start/check_permissions.h"
#include "start/log_collection.h"
#include "windows/clv_icon_view.h"
#include "windows/clv_list_path.h"
#include "windows/clv_script_signal_test.h"

#include <cstring>

namespace
{

// A report in the log directory. `write` fills it.
void write_report(const char *name, void (*write)(FILE *file))
{
    const std::string path = gen_path({KVN_ENV.path_log, name});
    const auto fill = [write](FILE *file) { return write(file), 0; };
    if (replace_file(path.c_str(), fill) != REPLACE_OK)
        user_message(clv_strdup_printf("ERROR open >%s<", path.c_str()).c_str());
}

void signal_list() { write_report("signal-list.txt", kvn_script_print_signals); }

void var_list()
{
    write_report("variable-list.xls",
                 [](FILE *file) { index_print_index_list(file, INDEX_PRINT_SPREADSHEET); });
}

// Why there is no report of that log.
void tell_missing(const std::string &log, const std::string &report)
{
    const std::string &missing = clv_exists(log.c_str()) ? report : log;
    user_message(clv_strdup_printf("ERROR open >%s<", missing.c_str()).c_str());
}

void gen_drx_script()
{
    const std::string log = kvn_env_get("KVN_LOG_FILE"), script = kvn_env_get("DRX_SCRIPT_FILE");
    if (!log.empty() && !script.empty() && drx_script_gen(log.c_str(), script.c_str()) != 0)
        tell_missing(log, script);
}

void speed_log()
{
    std::string log = kvn_env_get("KVN_LOG_FILE"), report = kvn_env_get("SPEED_LOG_FILE"),
                command = "speed-log";
    char *const arguments[] = {command.data(), log.data(), report.data(), nullptr};
    if (!log.empty() && !report.empty() && main_speed_log(3, arguments) != 0)
        tell_missing(log, report);
}

void show_rights(GtkWidget *parent, const std::vector<dir_check_entry> &list, bool inverted)
{
    GtkWidget *dialog = clv_list_perm_new();
    clv_list_perm_set_list(dialog, list, inverted);
    clv_dialog_run_with_toplevel(dialog, parent, true);
    dir_check_print(stdout, list);
}

void path_list()
{
    std::vector<dir_check_entry> list;
    for (const std::string *path :
         {&KVN_ENV.home_start, &KVN_ENV.path_user_cfg, &KVN_ENV.path_log, &KVN_ENV.path_all_user_cfg})
        dir_check_path(list, path->c_str(), CLV_READ | CLV_WRITE);
    if (!list.empty())
        show_rights(clv_active_window(), list, false);
}

// Closes the open job and opens it again.
void reopen_job()
{
    if (!script_module_get_job_capture_path().empty())
        kvn_script_signal_send("signal-kvn-job-load", kvn_env_cfg_get_str("LastJob", "").c_str());
}

// A page of the scanner's own web server.
void scanner_page(const char *page)
{
    if (const auto scanner = script_module_get_drx_par(SLOT_MAIN); scanner && !scanner->scanner.host.empty())
        open_document(("http://" + scanner->scanner.host + "/" + page).c_str());
}

std::unique_ptr<worker> background; // of the window that has the commands

void scanner_info()
{
    const auto scanner = script_module_get_drx_par(SLOT_MAIN);
    if (background && scanner && !scanner->scanner.host.empty())
        scanner_info_show(*background, nullptr, gen_path({KVN_ENV.path_log, "settings-tmp-file"}),
                          scanner->scanner.host, scanner->scanner.proxy);
}

void load_signal_script()
{
    const std::string path =
        hotkey_get_read_file_name(clv_active_window(), HOTKEY_FILE_SCRIPT, "Load signal file");
    if (!path.empty())
        signal_hotkey_execute_file(path.c_str());
}

void edit_hotkey_program()
{
    GtkWidget *dialog = clv_hotkey_edit_new();
    clv_dialog_set_title(dialog, "Select Ctrlbar Commands");
    clv_dialog_run_with_toplevel(dialog, clv_active_window(), true);
}

constexpr struct {
    const char *name;
    void (*run)();
} COMMANDS[] = {
    {"button-ids", [] { write_report("button-ids.txt", kvn_script_script_remote_ids); }},
    {"ctrlbar-edit", edit_hotkey_program},
    {"device-finder", clv_device_finder_run_standalone},
    {"gen-drx-script", gen_drx_script},
    {"icon-view", [] { gtk_widget_show(clv_icon_view_new()); }},
    {"job-edit", reopen_job},
    {"load-signal-script", load_signal_script},
    {"path-list", path_list},
    {"scanner-admin", [] { scanner_page("cgi/slogin.cgi?setup+Admin"); }},
    {"scanner-info", scanner_info},
    {"scanner-main", [] { scanner_page(""); }},
    {"scanner-poweruser", [] { scanner_page("cgi/slogin.cgi?setup+Poweruser"); }},
    {"scanner-user", [] { scanner_page("cgi/setupmenu.cgi"); }},
    {"sidebar-edit", [] { clv_signal_hotkey_open(clv_active_window(), ""); }},
    {"signal-list", signal_list},
    {"signal-test", [] { gtk_widget_show(clv_script_signal_test_new()); }},
    {"speed-log", speed_log},
    {"var-list", var_list},
};

void signal_debug_cmd(const script_signal_call &call)
{
    std::string name;
    call.read({msg_request::str("cmd", name)});
    LogPrint(LOG_TIME, "signal_debug_cmd: >%s<\n", name.c_str());
    for (const auto &command : COMMANDS)
        if (name == command.name)
            command.run();
}

void script_signal_check_permission(const script_signal_call &call)
{
    std::string what;
    call.read({msg_request::str("cmd", what)});
    const std::vector<dir_check_entry> list =
        check_permissions_neg(what == "display-all" ? unsigned{DIR_CHECK_ALL} : 0);
    if (list.empty())
        clv_status_msg(call.sender, icon_get("dlg_info"), lang_get_string("common", "Permissons Ok"));
    else
        show_rights(call.sender, list, true);
}

} // namespace

void common_debug_init(GtkWidget *toplevel)
{
    kvn_script_signal_follow(toplevel, {{"signal-debug-cmd", signal_debug_cmd},
                                        {"signal-check-permission", script_signal_check_permission}});
    background = std::make_unique<worker>();
    on_signal(toplevel, "destroy", [] { background = nullptr; });
}

void kvn_debug_save_log_files(GtkWidget *parent, const char *log_file, const char *note)
{
    const path_parts log = clv_split_path_file(log_file);
    const std::string target =
        file_sel_write(parent, lang_get_string("status", "Save Log File"), nullptr, log.file.c_str(),
                       {{lang_get_string("status", "Log file (*.log)"), "*.log"}});
    if (target.empty())
        return;
    const std::string job = script_module_get_job_capture_path();
    if (const int error = log_collection_write(log_file, target.c_str(), job.c_str(), note))
        user_message(
            clv_strdup_printf(lang_get_string_fmt("status", "The logs could not be saved in >%s<: %s"),
                              target.c_str(), strerror(error))
                .c_str());
}

void kvn_debug_save_crash_log(const char *log_variable)
{
    kvn_debug_save_log_files(nullptr, kvn_env_log_file(log_variable).c_str(), "\nSaved after crash\n");
}

void kvn_debug_printf_msg(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const std::string text = clv_strdup_vprintf(format, arguments);
    va_end(arguments);
    kvn_script_signal_send("signal-intern-dbg-msg",
                           drx_encode_querry_fmt_strdup('&', {{"cmd", "1"}, {"text", text}}).c_str());
}
