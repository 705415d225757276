#pragma once

#include "commands/awaited.h"

#include <cstdint>
#include <string>

enum hidden_part : uint32_t { HIDE_MENU = 0x1, HIDE_SETTINGS = 0x2, HIDE_CONTROL_BARS = 0x4 };

// The switches of the running program: its options set them before the environment is built, windows change
// them later. Written on the GUI thread; other threads read the plain switches, never the texts.
struct global_properties {
    uint32_t debug_flags = 0;           // see global_debug_flag; all bits: the developers' mode
    uint32_t disable_mask = 0;          // of hidden_part: what the main window does not show
    bool error_collection_mode = false; // collect errors instead of showing each
    bool pedantic = false;
    bool korva_test = false;
    awaited<bool> exiting = false; // the program ends: nobody waits any more
    bool exit_requested = false;
    bool asplit = false, msplit = false;
    bool verbose = false; // traces of the signal bus and of the layout scripts
    int icon_width = 24, icon_height = 24;
    double dialog_scale = 1.0;
    int numbering_offset_in_job_page = 0;
    bool edip_user_script = false;
    bool finalize_enabled = true;
    bool test_scan = false; // also starts more than one instance
    bool no_job_index_dialog = false, no_ask = false;
    bool start_finalize_auto = true;
    bool finalize_standalone = false;
    int rotation_scale = 100;    // angles count in 1/100 degree
    bool cfg_under_home = false; // settings lie in the home instead of the user's settings folder
    bool scanner_events = false;
    bool par_check = true;          // rules of its own for the settings of each scanner model
    bool check_image_sizes = true;  // after each scan, if the user wants it, too
    bool scanner_wakeup = false;    // connecting offers to wake a scanner that does not answer
    bool offer_color_depth = false; // 16 bit a colour
    bool portable = false;          // carried along with its data on a removable drive
    bool start_remote_ctrl_server = false;

    // Names chosen on the command line; they win over the environment's variables. Empty: none.
    std::string user_view, user_icon_set, user_theme, user_language;
    std::string workspace = "01";
    std::string script_name; // of the layout script that a program runs; names its log and its settings
};
extern global_properties global_prop;

enum global_debug_flag : uint32_t {
    DEBUG_NATIVE_SETTINGS = 0x1, // settings also as the scanner calls them
    DEBUG_NO_JOB_VERSION_CONTROL = 0x2,
    DEBUG_SHIPPED_TEMPLATES = 0x8, // may be saved over
    DEBUG_SIGNAL_TEST = 0x10,
    DEBUG_FUNCTION_EDITOR = 0x40,
    DEBUG_JOB_EXPORT = 0x80,
    DEBUG_NO_LOGIN = 0x100,
    DEBUG_SHOW_VALUES = 0x400, // beside the labels of choices
    DEBUG_FINALIZE = 0x800,    // all output of the programs that finalize runs goes into its log
    DEBUG_EXTENDED_FINDER = 0x10000,
    DEBUG_FINALIZE_ERRORS = 0x20000, // the finalize queue counts them
    DEBUG_LUA = 0x40000,
    DEBUG_JOB_EXEC = 0x100000, // fields of a job that run a program of the user's own are offered
};

void global_set_workspace(const char *id); // null: "00"
