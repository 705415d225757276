/*
 * Works out the folders and variables for a start and fills the global record KVN_ENV with them.
 * kvn_env_init_def collects the homes, has the paths derived from two tables, opens the user's
 * variables file and sets the computed variables, then puts the values kept from that file over
 * them. The variable setters work on KVN_ENV, so the record, with its open symbol file, has to be
 * moved there before the first variable is set. A later step relies on the ones before it: paths
 * need homes, variables need paths, and the look needs the user's own values.
 */
#include "commands/user_talk.h"
#include "config/file_variables.h"
#include "config/global_prop.h"
#include "config/kvn_env_build.h"
#include "config/kvn_home.h"
#include "config/kvn_sym.h"
#include "config/moved_folder.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/clv_sym_file.h"
#include "foundation/disk_trouble.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "platform/data_path.h"

#include <cstdlib>
#include <glib.h>

namespace
{

// ---- the paths of the record, each below one that stands before it ----

struct path_row {
    const char *name; // for the log
    // These point to members, not to strings, so one constant table serves the local record in
    // kvn_env_init_def as well as KVN_ENV.
    std::string kvn_env::*path, kvn_env::*parent;
    const char *leaf;
};
// The field name itself becomes the log text, so a renamed field shows up in the log under its new
// name.
#define PATH(path, parent, leaf)                                                                             \
    {                                                                                                        \
#path, &kvn_env::path, &kvn_env::parent, leaf                                                        \
    }
// Order is a rule here: kvn_env_set_paths goes from top to bottom and reads the parent as it
// stands at that moment. With "/home/u" in path_userprofile, home_user becomes
// "/home/u/AppData/Roaming/Calvora/Dravex 6.00", and only then can path_user_cfg become that plus
// "/cfg". A row put above its parent's row would be joined to an empty or outdated string.
constexpr path_row PATHS[] = {
    PATH(path_bin, path_kvn_root, "bin"),
    PATH(path_docu, path_share, "doc"),
    PATH(path_scripte, path_share, "scripte"),
    PATH(path_drx, path_share, "drx"),
    PATH(path_config, path_share, "config"),
    PATH(path_lib, path_share, "lib"),
    PATH(path_lua_kvn_lib, path_lib, "lua/lua-kvn-lib.lua"),

    PATH(path_drx_jobs, home, "jobs"),
    PATH(path_jobs_560, home_560, "jobs"),
    PATH(path_jobs_510, home_510, "jobs"),
    PATH(path_jobs_500, home_500, "jobs"),
    PATH(path_drx_job_templates, home, "job-templates"),
    PATH(path_settings_files, home, "templates/settings-files"),
    PATH(path_custom, home, "custom"),
    PATH(path_custom_image_formats, path_custom, "image-formats"),
    PATH(path_custom_watermarks, path_custom, "watermarks"),
    PATH(path_custom_profiles, path_custom, "profiles"),
    PATH(path_custom_misc, path_custom, "misc"),
    PATH(path_custom_functions, path_custom, "functions"),
    PATH(path_drx_templates, home, "templates"),
    PATH(path_drx_pad_sessions, home, "pad-sessions"),
    PATH(path_drx_finalize, home, "finalize"),
    PATH(path_drx_tmp, home, "tmp"),
    PATH(path_drx_tmp_job, path_drx_tmp, "job"),
    PATH(path_drx_add_ons, home, "add-ons"),
    PATH(path_drx_share, home, "share"),

    PATH(home_user, path_userprofile, "AppData/Roaming/Calvora/Dravex 6.00"),
    PATH(path_user_cfg, home_user, "cfg"),
    PATH(path_allhome, path_allusersprofile, "Calvora/Dravex"),
    PATH(path_all_user_cfg, path_allhome, "cfg"),
    PATH(path_cfg_scanner, path_all_user_cfg, "scanner"),
    PATH(path_cfg_scanner_old, home_510, "cfg/scanner"),
    PATH(path_cfg_job_counter, path_all_user_cfg, "job_counter"),
    PATH(path_kvn_midi_devices, path_all_user_cfg, "kvn-midi-devices.kvn-cfg"),
    PATH(file_src_user_list, path_scripte, "user-list"),
    PATH(file_src_modes_list, path_scripte, "modes-list"),
    PATH(file_dst_user_list, path_all_user_cfg, "user-list"),
    PATH(file_dst_modes_list, path_all_user_cfg, "modes-list"),
    PATH(file_global_symbols, path_all_user_cfg, "global-symbols"),
    PATH(file_global_vars, path_all_user_cfg, "global-vars"),
};
#undef PATH

// The name is used below two roots: "views" stands for a folder of the user's and for one of the
// shipped data.
struct share_row {
    const char *name;
    kvn_share_path kvn_env::*share;
};
constexpr share_row SHARES[] = {{"views", &kvn_env::view},
                                {"icons", &kvn_env::icon},
                                {"themes", &kvn_env::theme},
                                {"languages", &kvn_env::language}};

// ---- the variables ----

struct variable {
    const char *name, *value;
};

constexpr variable KEPT_WHEN_SET[] = {
    // by the user in the environment file
    {"DEFAULT_KVN_HOTKEY_FILE", "$(KVN_PATH_KVN_HOTKEY_FILES)/default.$(KVN_HOTKEY_EXT)"},
    {"DEFAULT_PAD_HOTKEY_FILE", "$(KVN_PATH_PAD_HOTKEY_FILES)/default.$(PAD_HOTKEY_EXT)"},
    {"DEFAULT_TOOL_HOTKEY_FILE", "$(KVN_PATH_TOOL_HOTKEY_FILES)/default.$(TOOL_HOTKEY_EXT)"},
    {"LANGUAGE_FILE", "english"},
    {"ADDITIONAL_LANGUAGE", "none"},
};

// These texts are handed over with their references unresolved: the log rows name $(KVN_PATH_LOG)
// although the row that sets it comes further down.
constexpr variable VOLATILE[] = {
    {"KVN_LOG_FILE", "$(KVN_PATH_LOG)/scan.log"},
    {"KVN_GDB_LOG_FILE", "$(KVN_PATH_LOG)/kvn-gdb.log"},
    {"KVN_TEST_LOG_FILE", "$(KVN_PATH_LOG)/kvn-test.log"},
    {"KVN_DEVICE_FINDER_LOG_FILE", "$(KVN_PATH_LOG)/kvn-device-finder.log"},
    {"SPEED_LOG_FILE", "$(KVN_PATH_LOG)/speed.log"},
    {"DRX_SCRIPT_FILE", "$(KVN_PATH_LOG)/scan.drx-script"},
    {"NAME_LOG_FILE", "$(KVN_PATH_LOG)/name.log"},
    {"SCRIPT_VIEW_LOG_FILE", "$(KVN_PATH_LOG)/script-view.log"},
    {"JOB_LOG_FILE", "$(KVN_PATH_LOG)/job.log"},
    {"VIEW_LOG_FILE", "$(KVN_PATH_LOG)/view.log"},
    {"IMG_MNG_LOG_FILE", "$(KVN_PATH_LOG)/img_mng.log"},
    {"SET_LOG_FILE", "$(KVN_PATH_LOG)/set.log"},
    {"SCAN_THREAD_LOG_FILE", "$(KVN_PATH_LOG)/scan_thread.log"},
    {"FTP_SRV_LOG_FILE", "$(KVN_PATH_LOG)/ftp_srv.log"},
    {"SCANNER_LOG_FILE", "$(KVN_PATH_LOG)/scanner.log"},
    {"SETUP_LOG_FILE", "$(KVN_PATH_LOG)/setup.log"},
    {"IBROWSE_LOG_FILE", "$(KVN_PATH_LOG)/ibrowse.log"},
    {"QUICK_SCAN_LOG_FILE", "$(KVN_PATH_LOG)/QuickScan.log"},
    {"SCAN_TOOL_LOG_FILE", "$(KVN_PATH_LOG)/ScanTool.log"},
    {"FINALIZE_LOG_FILE", "$(KVN_PATH_LOG)/finalize.log"},
    {"PRUNE_LOG_FILE", "$(KVN_PATH_LOG)/prune.log"},
    {"KVN_SCRIPT_LOG_FILE", "$(KVN_PATH_LOG)/$(KVN_SCRIPT_NAME).log"},

    {"JOB_CFG_FILE", "$(KVN_PATH_CFG)/job.kvn-cfg"},
    {"SCANNER_CFG_FILE", "$(KVN_PATH_CFG)/scanner.kvn-cfg"},
    {"KVN_CFG_FILE", "$(KVN_PATH_CFG)/kvn.kvn-cfg"},
    {"SCRIPT_VIEW_CFG_FILE", "$(KVN_PATH_CFG)/script-view.kvn-cfg"},
    {"VIEW_CFG_FILE", "$(KVN_PATH_CFG)/kvn-view.kvn-cfg"},
    {"KVN_FINALIZE_CFG_FILE", "$(KVN_PATH_CFG)/finalize.kvn-cfg"},
    {"QUICK_SCAN_CFG_FILE", "$(KVN_PATH_CFG)/quickscan.kvn-cfg"},
    {"FTP_SRV_CFG_FILE", "$(KVN_PATH_CFG)/ftp_srv.kvn-cfg"},
    {"IBROWSE_LIST", "$(KVN_PATH_CFG)/$(KVN_FILE_I_BROWSE_LIST)"},
    {"SETTING_CFG_FILE", "$(KVN_PATH_CFG)/setting.kvn-cfg"},
    {"CLASSIC_CFG_FILE", "$(KVN_PATH_CFG)/classic.cfg"},
    {"SCAN_TOOL_CFG_FILE", "$(KVN_PATH_CFG)/scantool.kvn-cfg"},
    {"DEVICE_FINDER_CFG_FILE", "$(KVN_PATH_CFG)/device-finder.kvn-cfg"},
    {"KVN_TEST_CFG_FILE", "$(KVN_PATH_CFG)/kvn-test.kvn-cfg"},
    {"QUICK_SCAN_CFG", "$(KVN_PATH_CFG)/QuickScan.cfg"},
    {"SCAN_TOOL_CFG", "$(KVN_PATH_CFG)/ScanTool.cfg"},
    {"KVN_SCRIPT_CFG_FILE", "$(KVN_PATH_CFG)/$(KVN_SCRIPT_NAME).cfg"},

    {"KVN_PATH_IMAGE", "$(KVN_HOME)/$(KVN_DIR_CAPTURE)"},
    {"KVN_PATH_FINALIZED_IMAGES", "$(KVN_HOME)/$(KVN_DIR_IMAGES)"},
    {"KVN_PATH_FINALIZED_IMAGES_ALT", "$(KVN_HOME)/$(KVN_DIR_IMAGES)"},
    {"KVN_PATH_TRACE", "$(KVN_HOME)/$(KVN_DIR_TRACE)"},
    {"KVN_PATH_LOG", "$(KVN_HOME_USER)/$(KVN_DIR_LOG)"},
    {"KVN_PATH_THEMES", "$(KVN_HOME)/$(KVN_DIR_THEMES)"},
    {"KVN_PATH_TEMPLATES", "$(KVN_HOME)/$(KVN_DIR_TEMPLATES)"},
    {"KVN_PATH_JOB_TEMPLATES", "$(KVN_HOME)/$(KVN_DIR_JOB_TEMPLATES)"},
    {"KVN_PATH_PRUNE", "$(KVN_HOME)/$(KVN_DIR_PRUNE)"},
    {"KVN_PATH_JOB_TMP", "$(KVN_HOME)/$(KVN_DIR_TMP)/job"},
    {"PRUNE_JOB_PATH", "$(KVN_HOME)/$(KVN_DIR_FINALIZE)"},
    {"SYSTEM_BROWSER", ""},
    {"SYSTEM_IMAGE_VIEWER", ""},
};

void set(const char *name, const std::string &value) { kvn_env_set(SYM_PATH, name, value.c_str()); }

void set_volatile(const char *name, const char *value)
{
    // GLib gives null for a desktop or documents folder that is not configured. The variable is
    // then left as it was.
    if (value)
        kvn_env_volatile_set(SYM_PATH, name, value);
}

void set_if_absent(clv_sym_type type, const char *name, const char *value)
{
    // The entry is looked for, not its text, so a variable that is present but empty counts as set
    // and stays empty.
    if (!clv_sym_file_select(KVN_ENV.sym->table, name))
        kvn_env_set(type, name, value);
}

std::string program_directory(const std::string &program)
{
    // A directory from the environment or from the marker files goes first.
    if (std::string set_by_somebody = kvn_get_exe_path(); !set_by_somebody.empty())
        return set_by_somebody;
    const std::string directory = clv_split_path_file(program).directory;
    const auto [parent, name] = clv_split_path_file(directory);
    // A last folder called "bin" is dropped: the program "/opt/kvn/bin/scan" gives "/opt/kvn", and
    // so does "/opt/kvn/scan", where nothing is dropped.
    return clv_str_same(name, "bin") ? parent : directory;
}

// The data folder that belongs to the program directory; a program that runs from elsewhere finds its own.
std::string share_directory(const std::string &root)
{
    std::string share = root + "/share/korvane";
    return clv_is_dir(share.c_str()) ? share : clv_split_path_file(data_path("")).directory;
}

// What text recognition knows: what ships with us, else what the system's own tesseract has.
std::string tessdata_directory(const std::string &shipped)
{
    for (const char *directory : {shipped.c_str(), static_cast<const char *>(getenv("TESSDATA_PREFIX")),
                                  "/usr/share/tesseract-ocr/5/tessdata", "/usr/share/tessdata"})
        if (clv_is_dir(directory))
            return directory;
    // With none of them there the shipped path is returned all the same, so the caller gets a path
    // that may not exist rather than an empty one.
    return shipped;
}

// Where the scanners, users and rights are that this user had last.
void set_all_users_variables()
{
    set("KVN_PATH_ALLHOME", KVN_ENV.path_allhome);
    set("KVN_PATH_ALL_USER_CFG", KVN_ENV.path_all_user_cfg);
}

// Needs the paths in KVN_ENV, and runs before kvn_env_init_def puts the kept values back, so for a
// name that the user's file holds, the value set here is only provisional. When the root marker is
// found nothing is put back, and what is set here stands.
void set_variables()
{
    set("KVN_HOME", KVN_ENV.home);
    set("KVN_HOME_USER", KVN_ENV.home_user);
    set("KVN_PATH_USER_CFG", KVN_ENV.path_user_cfg);
    set_all_users_variables();
    set("KVN_PATH_SETUP", KVN_ENV.home);
    set_if_absent(SYM_IP, "DEFAULT_SCANNER_NAME", "default");
    set_if_absent(SYM_IP, "DEFAULT_SCANNER", "127.0.0.1:8080");
    set_if_absent(SYM_IP, "DEFAULT_PROXY", "");
    set("DEFAULT_IMAGE_PATH", "$(KVN_PATH_IMAGE)");
    set("DEFAULT_FINALIZED_IMAGES_PATH", "$(KVN_PATH_FINALIZED_IMAGES)");
    set("DEFAULT_TEMPL_PATH", "$(KVN_PATH_TEMPLATES)");
    for (const variable &kept : KEPT_WHEN_SET)
        set_if_absent(SYM_PATH, kept.name, kept.value);
    // Decides where the settings files lie, since the rows of VOLATILE that begin with
    // $(KVN_PATH_CFG) refer to this value.
    set_volatile("KVN_PATH_CFG",
                 global_prop.cfg_under_home ? "$(KVN_HOME)/$(KVN_DIR_CFG)" : "$(KVN_PATH_USER_CFG)");
    for (const name_text &row : FILE_VARIABLES)
        set_volatile(row.name, row.text);
    for (const variable &row : VOLATILE)
        set_volatile(row.name, row.value);
    if (const std::string viewer = kvn_env_get("SYSTEM_IMAGE_VIEWER"); !viewer.empty())
        set_if_absent(SYM_PATH, "USER_IMAGE_VIEWER", viewer.c_str());
}

// The folder in which a path such as that of a row above lies; empty: it was chosen by hand.
std::string folder_of(const clv_sym_file &kept, const char *name, const std::string &leaf)
{
    const clv_sym *symbol = clv_sym_file_select(kept, name);
    // Cuts a known tail off the kept value: "/home/u/AppData/Roaming/Calvora/Dravex 6.00" with the
    // leaf "/AppData/Roaming/Calvora/Dravex 6.00" gives "/home/u". A missing entry or another
    // ending gives an empty string. An empty leaf fits any value and returns it whole.
    return symbol && symbol->value.ends_with(leaf)
               ? symbol->value.substr(0, symbol->value.size() - leaf.size())
               : "";
}

// The file names folders as they were called when it was written.
void follow_homes(clv_sym_file &kept, const kvn_env &env)
{
    // home_user begins with path_userprofile, so the substr leaves the tail with its leading
    // slash. The old profile is read before the first follow, which is handed the same entries to
    // work on.
    const std::string profile =
        folder_of(kept, "KVN_HOME_USER", env.home_user.substr(env.path_userprofile.size()));
    // set_variables stores the home under KVN_PATH_SETUP with nothing behind it, hence the empty
    // leaf.
    moved_folder(folder_of(kept, "KVN_PATH_SETUP", ""), env.home).follow(kept);
    moved_folder(profile, env.path_userprofile).follow(kept);
}

// A start without the variable, from another menu or by another program, has the same users and rights.
void stay_with_all_users(const clv_sym_file &kept, kvn_env &env)
{
    // Here the tail is "/Calvora/Dravex", so a kept "/srv/data/Calvora/Dravex" gives "/srv/data".
    const std::string last =
        folder_of(kept, "KVN_PATH_ALLHOME", env.path_allhome.substr(env.path_allusersprofile.size()));
    // A folder named by the environment or a marker counts more than the one used last, and an
    // empty result leaves nothing to stay with.
    if (kvn_has_cfg_path() || last.empty())
        return;
    env.path_allusersprofile = last;
    // The settings, scanner and list paths hang below the folder just changed, so the tables are
    // gone through again. The variables file, already open by now, lies below path_userprofile and
    // does not move.
    kvn_env_set_paths(env);
}

void put_first_on_path(const std::string &directory)
{
    const char *path = getenv("PATH");
    // The colon is left out when PATH is unset, because an empty entry would mean the current
    // directory.
    if (clv_is_dir(directory.c_str()))
        setenv("PATH", (directory + (path ? ":" : "") + (path ? path : "")).c_str(), 1);
}

} // namespace

// The caller must have filled the homes and both profile folders. It can be called again on the
// same record after one of them has changed.
void kvn_env_set_paths(kvn_env &env)
{
    // This directory and the share folder come before the loop, as rows of PATHS use them as
    // parents, and the share folder is looked for below the program directory.
    env.path_kvn_root = program_directory(program_path());
    env.path_share = share_directory(env.path_kvn_root);
    for (const path_row &row : PATHS)
        env.*row.path = env.*row.parent + "/" + row.leaf;
    // The user's folder, the shipped one, and the active one, which stays empty until
    // kvn_env_find_look has chosen.
    for (const share_row &row : SHARES)
        env.*row.share = {env.path_drx_share + "/" + row.name, env.path_share + "/" + row.name, ""};
    // An empty TMP is treated like a missing one and gives GLib's temporary folder. A portable
    // start uses neither and stays below its home.
    const char *tmp = getenv("TMP");
    env.path_tmp =
        global_prop.portable ? env.path_drx_tmp : clv_path_to_unix(tmp && *tmp ? tmp : g_get_tmp_dir());
    // Only the tessdata folder is named, so the other members are handed over with their defaults.
    // The configured tool paths come later, from kvn_env_read_global_symbols.
    kvn_env_set_tools({.path_tesseract_tessdata = tessdata_directory(env.path_share + "/tessdata")});
}

// Reads path_kvn_root and path_docu from KVN_ENV, so the record must be in place.
void kvn_env_set_machine_variables()
{
    set_volatile("EXE_FILE", program_path().c_str());
    set_volatile("EXE_DIR", KVN_ENV.path_kvn_root.c_str());
    set_volatile("DOC_DIR", KVN_ENV.path_docu.c_str());
    const char *pictures = g_get_user_special_dir(G_USER_DIRECTORY_PICTURES);
    // Without a configured pictures folder the home directory serves, so the path is not left
    // empty.
    KVN_ENV.path_my_pictures = pictures ? pictures : g_get_home_dir();
    const char *profile = getenv("USERPROFILE");
    set_volatile("USER_PROFILE", profile ? profile : g_get_home_dir());
    set_volatile("USER_NAME", g_get_user_name());
    set_volatile("DESKTOP", g_get_user_special_dir(G_USER_DIRECTORY_DESKTOP));
    set_volatile("PERSONAL", g_get_user_special_dir(G_USER_DIRECTORY_DOCUMENTS));
    set_volatile("MY_PICTURES_PATH", KVN_ENV.path_my_pictures.c_str());
    const char *host = g_get_host_name();
    // Set directly and not through set_volatile, which would mark this name as a path.
    kvn_env_volatile_set(SYM_STRING, "DEFAULT_WORKSTATION_ID", host && *host ? host : "workstation unknown");
    if (!global_prop.script_name.empty())
        set_volatile("KVN_SCRIPT_NAME", global_prop.script_name.c_str());
}

std::shared_ptr<kvn_sym> kvn_env_open_variables(const std::string &file)
{
    auto variables = kvn_sym_open(file.c_str(), LOCK_MODE_NONE);
    if (variables->error) { // without them, pages would go elsewhere than the user has set
        // The folder is examined, not the file. An empty answer means no trouble was found there,
        // and the message falls back to the hint about permissions.
        const std::string trouble = disk_trouble(clv_split_path_file(file).directory);
        kvn_env_fatal("Error: read cfg file >" + file + "<\n" +
                      (trouble.empty() ? "Check permissions" : trouble));
    }
    return variables;
}

// Returns false when there is no home. KVN_ENV is then untouched, as the work is done on a local
// record, and first_start keeps the value the caller gave it.
bool kvn_env_init_def(bool &first_start)
{
    kvn_env env;
    env.home = env.home_start = kvn_get_home();
    env.home_560 = kvn_get_home_560();
    env.home_510 = kvn_get_home_510();
    env.home_500 = kvn_get_home_500();
    env.path_allusersprofile = kvn_get_cfg_path();
    env.path_userprofile = kvn_get_user_cfg_path();
    // Checked before the paths are built: an empty home would turn "jobs" into "/jobs" at the root
    // of the file system.
    if (env.home.empty()) {
        user_message("ERROR: there is no home directory");
        return false;
    }
    kvn_env_set_paths(env);
    const std::string file = env.path_user_cfg + "/kvn.cfg";
    // Asked before the file is opened, so that opening it cannot influence the answer.
    first_start = !clv_exists(file.c_str());
    env.sym = kvn_env_open_variables(file);
    // What the user's file holds wins over what was worked out, unless all of it moves with a removable
    // drive.
    clv_sym_file kept;
    if (!kvn_env_check_home_file().root) {
        // A copy is needed, because the setters below work on the table itself and would replace
        // the user's values before they could be put back.
        kept = env.sym->table;
        // Comes before stay_with_all_users, which reads the last all-users folder from these
        // entries and should see it under its present name.
        follow_homes(kept, env);
        stay_with_all_users(kept, env);
    }

    // From here on env has been moved from and must not be read; the calls below use KVN_ENV.
    KVN_ENV = std::move(env);
    kvn_env_set_machine_variables();
    set_variables();
    // Goes over what set_variables has just written, which is how the user's values win. With the
    // root marker kept is empty and nothing happens.
    for (const clv_sym &symbol : kept.entries)
        kvn_env_set(symbol.type, symbol.name.c_str(), symbol.value.c_str());
    // The loop may have brought back the all-users folders of an earlier start. The two are set
    // again so that they agree with the paths in the record, which may come from the environment
    // this time.
    set_all_users_variables();
    put_first_on_path(KVN_ENV.path_bin);
    // Reads USER_VIEW, LANGUAGE_FILE and the like, so it has to wait until the kept values are
    // back.
    kvn_env_find_look();
    // path_log has no row in PATHS. It is taken from the variable, since the user's file may name
    // another folder than the default.
    KVN_ENV.path_log = kvn_read_env_var("KVN_PATH_LOG", false);
    const std::string additional = kvn_env_get("ADDITIONAL_LANGUAGE");
    // The default is filled in only for an absent entry, so one that is present but empty is
    // turned into "none" here.
    KVN_ENV.additional_language = additional.empty() ? "none" : additional;
    return true;
}

void kvn_env_log_paths()
{
    const kvn_env &env = KVN_ENV;
    const auto log = [](const char *name, const std::string &path) {
        LogPrint(LOG_TIME, "kvn-env: %-28s >%s<\n", name, path.c_str());
    };
    // The pairs hold references into the record, so nothing is copied, but the record must not be
    // replaced while they are in use.
    const std::pair<const char *, const std::string &> ROOTS[] = {
        {"path_kvn_root", env.path_kvn_root},
        {"path_share", env.path_share},
        {"home", env.home},
        {"home_560", env.home_560},
        {"home_510", env.home_510},
        {"home_500", env.home_500},
        {"path_log", env.path_log},
        {"path_tmp", env.path_tmp},
        {"path_my_pictures", env.path_my_pictures},
        {"path_userprofile", env.path_userprofile},
        {"path_allusersprofile", env.path_allusersprofile},
    };
    for (const auto &[name, path] : ROOTS)
        log(name, path);
    for (const path_row &row : PATHS)
        log(row.name, env.*row.path);
    // Only the chosen folder is logged, and it is empty as long as kvn_env_find_look has not run.
    for (const share_row &row : SHARES)
        log(row.name, (env.*row.share).active);

    // Held in a local copy because the pairs below refer to its strings.
    const kvn_tools tools = kvn_env_get_tools();
    const std::pair<const char *, const std::string &> PROGRAMS[] = {
        {"path_tesseract_exe", tools.path_tesseract_exe},
        {"path_pdftk_exe", tools.path_pdftk_exe},
        {"path_exif_tool_exe", tools.path_exif_tool_exe},
        {"path_abbyy_finereader", tools.path_abbyy_finereader},
    };
    for (const auto &[name, program] : PROGRAMS) {
        // GLib allocates the path it finds, and g_autofree releases it at the end of each round.
        // For a missing program it gives null, and the log says, for example, "pdftk: not
        // installed".
        g_autofree char *found = g_find_program_in_path(program.c_str());
        log(name, found ? found : program + ": not installed");
    }
    log("path_tesseract_tessdata", tools.path_tesseract_tessdata);
    log("path_python_home", tools.path_python_home);
    log("path_python_lib", tools.path_python_lib);
}
