#include "start/kvn_start.h"

#include "commands/app_running.h"
#include "commands/user_talk.h"
#include "config/global_prop.h"
#include "config/kvn_home.h"
#include "foundation/app_signal.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/lasting_folder.h"
#include "foundation/log.h"
#include "job/job_store.h"
#include "job/job_template.h"
#include "naming/name_predefined.h"
#include "net/clv_url.h"
#include "platform/data_path.h"
#include "platform/gui_call.h"
#include "remote/kvn_remote_ctrl.h"
#include "scanner/clv_events.h"
#include "scanner/drx_req.h"
#include "scanner/kvn_scanner_cfg.h"
#include "start/check_permissions.h"
#include "start/crash_dump.h"
#include "users/modes.h"
#include "users/modes_list.h"

#include <glib.h>
#include <iterator>
#include <sstream>
#include <unistd.h>

namespace
{

constexpr uint16_t REMOTE_CTRL_PORT = 8117;

// This program may be worked by the scanners that it knows, whose panels do that, and by listed machines.
std::vector<std::string> known_hosts(const char *own_scanner)
{
    std::istringstream listed(kvn_env_cfg_get_str("RemoteCtrl.AllowedHosts", ""));
    std::vector<std::string> hosts(std::istream_iterator<std::string>(listed), {});
    std::vector<kvn_scanner_cfg> scanners = kvn_scanner_cfg_read_all(nullptr);
    if (own_scanner)
        scanners.emplace_back().host = kvn_env_cfg_get_str(own_scanner, "");
    for (const kvn_scanner_cfg &scanner : scanners) {
        // A simulated one on this machine gives other users of it no leave.
        if (clv_url url;
            clv_http_parse_url(scanner.host, url) && url.host != "localhost" && !url.host.starts_with("127."))
            hosts.push_back(url.host);
        if (!scanner.ip2.empty())
            hosts.push_back(scanner.ip2);
    }
    return hosts;
}

void load_english() { lang_load_english(data_path("languages/english").c_str()); }

void load_language()
{
    std::string path = KVN_ENV.language.active;
    if (!clv_is_dir(path.c_str()))
        path += ".lang";
    // None, or an empty folder: English, as the texts stand in the programs.
    if (clv_exists(path.c_str()) && lang_load_file(path.c_str()) != 0 && !clv_is_dir(path.c_str()))
        user_message(("ERROR open language file: >" + path + "<").c_str());
    lang_sym_system_set("KVN_VERSION", KVN_VERSION);
}

void offer_crash_log(const std::function<void()> &save)
{
    if (!global_prop.no_ask &&
        user_ask(lang_get_string("startup", "Last KVN session crashed. Save log file?"), true))
        save();
}

void open_log(const kvn_start_options &options)
{
    const std::string path = kvn_env_log_file(options.log_variable);
    if (path.empty())
        return;
    const std::string dump = clv_del_cmp_file_ext(path, "log") + ".dump";
    const bool crashed = LogCheckCrash(path.c_str());
    if (crashed && options.save_crash_log) {
        if (options.ask_in_main_loop) // by then it is the log before this one, and saved as such
            gui_post([save = options.save_crash_log] { offer_crash_log(save); }, G_PRIORITY_DEFAULT_IDLE);
        else
            offer_crash_log(options.save_crash_log);
    }
    LogOpen(path.c_str(), LOG_ROTATE | (options.log_to_stdout ? LOG_TO_STDOUT : 0u), KVN_VERSION);
    if (!crashed) // it belongs to a log that is gone by now
        clv_unlink(dump.c_str());
    crash_dump_install(dump);
}

// A program that works alone goes on meanwhile.
void tell(const kvn_start_options &options, const std::string &text)
{
    if (options.ask_in_main_loop)
        gui_post([text] { user_message(text.c_str()); }, G_PRIORITY_DEFAULT_IDLE);
    else
        user_message(text.c_str());
}

// A new release may bring one of that name. False: his would be lost.
bool keep_own_templates(const kvn_start_options &options)
{
    bool are_kept = true;
    for (const job_template &own : job_template_list()) {
        const std::string shipped = KVN_ENV.path_share + "/job-templates/" + own.id;
        if (own.ships || !clv_is_dir(shipped.c_str()) || !clv_exists((own.path() + "/job").c_str()))
            continue;
        const std::string kept = job_store_rename_template(own.id);
        are_kept = are_kept && !kept.empty();
        if (!kept.empty())
            tell(options, clv_strdup_printf(lang_get_string_fmt("startup",
                                                                "A template \"%s\" comes with the programs. "
                                                                "Your own one is now called \"%s\"."),
                                            own.id.c_str(), kept.c_str()));
    }
    return are_kept;
}

void copy_templates(const kvn_start_options &options)
{
    const kvn_env &env = KVN_ENV;
    const unsigned flags = keep_own_templates(options) ? 0u : unsigned{CLV_COPY_KEEP_EXISTING};
    const struct {
        const char *name;
        const std::string &home;
    } shipped[] = {{"templates", env.path_drx_templates},
                   {"job-templates", env.path_drx_job_templates},
                   {"add-ons", env.path_drx_add_ons}};
    int failures = 0;
    for (const auto &row : shipped)
        if (const std::string from = env.path_share + "/" + row.name; clv_is_dir(from.c_str()))
            failures += copy_dir(from.c_str(), row.home.c_str(), flags);
    if (failures)
        tell(options, lang_get_string("startup", "WARNING: can't copy templates"));
}

// Of the users and their rights. A shipped user counts only in a new installation: later he, who has no
// password, would be back after every update.
void update_user_lists()
{
    const kvn_env &env = KVN_ENV;
    if (clv_exists(env.file_src_user_list.c_str()) && !clv_exists(env.file_dst_user_list.c_str()))
        clv_copy_file(env.file_src_user_list.c_str(), env.file_dst_user_list.c_str(), CLV_COPY_KEEP_EXISTING);
    modes_list_update(env.file_src_modes_list.c_str(), env.file_dst_modes_list.c_str());
}

// Whoever starts the program works as a supervisor, until the main window asks for a login.
void start_user_modes()
{
    modes_init();
    modes_set_mode(MODE_SUPERVISOR);
    modes_set_user(nullptr);
}

void tell_naming_scripts()
{
    name_get_host = [system = name_get_host] {
        const kvn_env &env = KVN_ENV;
        const kvn_tools tools = kvn_env_get_tools();
        name_host host = system();
        host.vendor_name = env.vendor_name;
        host.kvn_login_name = modes_get_user();
        host.dravex_tmp_dir = env.path_drx_tmp;
        host.dravex_dir = env.home;
        const std::string chosen = kvn_env_cfg_get_str("KvnProperties.FinalizePath", "");
        host.finalize_path = chosen.empty() ? kvn_env_get("DEFAULT_FINALIZED_IMAGES_PATH") : chosen;
        host.tesseract_exe = tools.path_tesseract_exe;
        host.tesseract_tessdata = tools.path_tesseract_tessdata;
        host.exiftool_exe = tools.path_exif_tool_exe;
        host.pdftk_exe = tools.path_pdftk_exe;
        host.global_symbols_file = env.file_global_symbols;
        return host;
    };
}

} // namespace

bool kvn_read_env(const kvn_start_options &options)
{
    if (options.setup) // a program with windows: until there is one, only the log has to be closed
        app_end_on_signal([] {
            LogClose();
            _exit(0);
        });
    kvn_env_check_home_file();
    if (global_prop.start_remote_ctrl_server) // it listens once the main window is there
        kvn_make_remote_ctrl();
    bool first_start = false;
    if (!kvn_env_init_def(first_start))
        return false;
    if (global_prop.scanner_events)
        KVN_EVENTS = std::make_unique<clv_events>();
    kvn_env_cre_dirs(); // takes over what an older release left: before the setup makes folders of its own
    set_lasting_folder(KVN_ENV.home);
    load_english(); // which the setup speaks
    if (first_start && options.setup)
        options.setup();
    load_language();
    tell_naming_scripts();
    open_log(options);
    kvn_env_read_global_symbols(); // it may tell the log why a tool is not used
    copy_templates(options);
    update_user_lists();
    kvn_env_log();
    start_user_modes();
    kvn_scanner_cfg_create_virtual_rescan(nullptr, kvn_env_get_tools().drx_srv_port);
    kvn_env_log_paths();
    // Folders of somebody else, such as those of a job that an administrator has scanned.
    const auto missing = check_permissions_neg(0, false);
    if (!missing.empty())
        puts("Permissions missing to write (W_OK) or read (R_OK):");
    dir_check_print(stdout, missing);
    return true;
}

void kvn_read_env_classic()
{
    kvn_env_init_classic();
    load_english();
    load_language();
}

void kvn_make_remote_ctrl(const char *own_scanner)
{
    kvn_remote_ctrl_server_init(REMOTE_CTRL_PORT, [own_scanner] { return known_hosts(own_scanner); });
}

void kvn_env_deinit()
{
    kvn_remote_ctrl_deinit();
    modes_deinit();
    KVN_EVENTS.reset();
}

void kvn_env_free()
{
    kvn_env_cfg_close();
    LogClose();
    app_running_end();
    drx_end_sessions();
}
