#pragma once

#include "foundation/lock_mode.h"

#include <cstdint>
#include <memory>
#include <string>

class kvn_cfg;
struct kvn_sym;
enum clv_sym_type : int;

// The environment of a program: where everything lies, which outside tools there are, and how the windows
// look. One for each process, and always there: programs that have a home build it at their start, in others
// it stays empty, but for the system's folder for temporary files. Once it is built its paths stay as they
// are, and the look belongs to the GUI thread. What users change while threads work, the tools, the variables
// and the settings, is behind functions for any thread.
//
// Below it stand named variables such as "KVN_LOG_FILE" = "$(KVN_PATH_LOG)/scan.log". Some are kept in the
// environment file "kvn.cfg", where users may change them.

struct kvn_color {
    uint16_t red = 0, green = 0, blue = 0;
    bool operator==(const kvn_color &) const = default;
};
struct kvn_color_pair { // both black: none, and the theme's are shown
    kvn_color foreground, background;
    bool operator==(const kvn_color_pair &) const = default;
};
enum kvn_status_color {
    COLOR_WORK,
    COLOR_INFO,
    COLOR_WARNING,
    COLOR_ERROR,
    COLOR_QUESTION,
    COLOR_READY,
    COLOR_WORK_AGAIN,
    COLOR_HIGHLIGHT,
    COLOR_COUNT
};

// What the user may replace: a folder or file of this name in the home, in the installation, and the one in
// use.
struct kvn_share_path {
    std::string custom, system, active;
};

struct kvn_env {
    kvn_env();
    std::shared_ptr<kvn_sym> sym; // the variables
    std::shared_ptr<kvn_cfg> cfg; // the program's settings; null until kvn_env_cfg_open
    std::string vendor_name = "Calvora";

    // The program directory, and below it what is read at run time. Programs lie in its "bin", the data
    // folder in "share/korvane": an installation and the build folder look the same from here.
    std::string path_kvn_root, path_bin, path_docu, path_scripte, path_drx, path_config, path_lib, path_share;
    std::string path_lua_kvn_lib;

    // The home
    std::string home, home_start, home_560, home_510, home_500;
    std::string path_drx_jobs, path_jobs_560, path_jobs_510, path_jobs_500;
    std::string path_drx_job_templates, path_settings_files;
    std::string path_custom, path_custom_image_formats, path_custom_watermarks, path_custom_profiles,
        path_custom_misc, path_custom_functions;
    std::string path_drx_templates, path_drx_pad_sessions, path_drx_finalize;
    std::string path_drx_tmp, path_drx_tmp_job, path_drx_add_ons, path_drx_share;

    // Settings and logs, of this user and of all
    std::string home_user, path_user_cfg, path_log, path_tmp, path_my_pictures;
    std::string path_allusersprofile, path_userprofile, path_allhome, path_all_user_cfg;
    std::string path_cfg_scanner, path_cfg_scanner_old, path_cfg_job_counter;
    std::string path_kvn_midi_devices;
    std::string file_src_user_list, file_src_modes_list, file_dst_user_list, file_dst_modes_list;
    std::string file_global_symbols, file_global_vars;

    // The look
    kvn_share_path view, icon, theme,
        language; // theme.active is the gtkrc file, language.active has no ".lang"
    std::string additional_language = "none";
    kvn_color_pair color[COLOR_COUNT];
    std::string highlight_color_name = "#436983";

    // Switches of the program's settings, in the group "KvnProperties"
    int display_direction = 0, scrollbar_gravity = 1, var_box_hide_open_close = 0, check_file_list = 1,
        save_workspace_immediately = 0, save_workspace_img_view_tabs = 1, check_image_sizes = 1,
        check_hotkey_busy = 0;
    uint32_t warnings_off = 0; // 0x1: the scanner's warning 148
};

enum kvn_tool : uint32_t { KVN_TOOL_OCR = 0x1, KVN_TOOL_OCR_ALTERNATIVE = 0x4, KVN_TOOL_PDF = 0x8 };

// The outside tools that the user may choose.
struct kvn_tools {
    std::string path_tesseract_exe{}, path_tesseract_tessdata{}, path_pdftk_exe{}, path_exif_tool_exe{},
        path_abbyy_finereader{}, path_python_home{}, path_python_lib{};
    int drx_srv_port = 8080;   // of the virtual rescan
    uint32_t tool_present = 0; // kvn_tool bits
};

extern kvn_env KVN_ENV;

// ---- building it; kvn_read_env in start/kvn_start.h does all of this in its order ----

// Variables and paths, from the environment file where it holds them. False: there is no home. `first_start`
// tells that there was no environment file.
bool kvn_env_init_def(bool &first_start);
// The classic scanning program's environment, with its directories. kvn_read_env_classic in
// start/kvn_start.h loads the language, too.
void kvn_env_init_classic();
void kvn_env_cre_dirs(); // ends the program with a message when a directory cannot be made
// Tells the user why the program cannot go on, and ends it in order.
[[noreturn]] void kvn_env_fatal(const std::string &text);
std::string kvn_env_log_file(const char *variable); // the log a program keeps; empty: none

// ---- variables ----

std::string kvn_env_get(const char *name);                                        // expanded; empty: unset
int kvn_env_set(clv_sym_type type, const char *name, const char *value);          // kept by kvn_write_env
int kvn_env_volatile_set(clv_sym_type type, const char *name, const char *value); // an existing one stays
// A variable the program cannot do without: an unset one is told to the user, and ends the program if fatal.
std::string kvn_read_env_var(const char *name, bool fatal);
int kvn_write_env(); // 1: there is no file for them
void kvn_env_log();  // writes them to the log

// ---- the program's settings file: ids such as "KvnProperties.ScannerAddress" ----

// Ends the program with a message when it cannot be read. LOCK_MODE_NONE: for programs that run side by side.
void kvn_env_cfg_open(const char *variable, lock_mode mode = LOCK_MODE_WRITE);
int kvn_env_cfg_write();  // 1: there is none
void kvn_env_cfg_close(); // writes it too
// As kvn_cfg_id_get_... and kvn_cfg_id_set_...; without a settings file the default comes back.
int kvn_env_cfg_get_int(const char *id, int otherwise);
unsigned kvn_env_cfg_get_uint(const char *id, unsigned otherwise);
std::string kvn_env_cfg_get_str(const char *id, const char *otherwise);
int kvn_env_cfg_set_int(const char *id, int value);
int kvn_env_cfg_set_uint(const char *id, unsigned value);
int kvn_env_cfg_set_str(const char *id, const char *value);

// ---- outside tools ----

kvn_tools kvn_env_get_tools();
void kvn_env_set_tools(kvn_tools tools);
int kvn_env_read_global_symbols(); // their paths, again; 1: from no file
void kvn_env_check_tesseract();    // which of them there are, again

// ---- paths and look ----

std::string kvn_env_get_global_capture_path();
std::string kvn_env_get_global_finalize_path();
// A file of the active view, such as ("scripts", "main.kvn-scr"); empty when there is none.
std::string kvn_env_check_view_file(const char *directory, const char *file);
void kvn_env_find_look();       // the active view, icons, theme and language, again
std::string kvn_env_get_view(); // the name of the active view
// Another one, from now on and at the next start. Windows follow "signal-kvn-load-user-view". 0: it is kept.
int kvn_env_set_view(const char *name);
void kvn_env_log_paths();
int kvn_env_read_properties(); // look, colours and switches, again; 1 without settings
