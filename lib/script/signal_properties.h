#pragma once

#include "script/script_state.h"

#include <cstdio>
#include <vector>

// What is known of each signal: who shows it, its icon and its default key.

enum signal_flag : unsigned {
    SIGNAL_SINGLE = 0x1,      // one handler a name, whatever its group or object
    SIGNAL_TEST = 0x2,        // the random test may send it
    SIGNAL_RECORD = 0x4,      // recorded while recording is on
    SIGNAL_RECORD_KEY = 0x8,  // works the recording itself
    SIGNAL_WAIT_READY = 0x20, // a replay waits for the end of the scan
    SIGNAL_ENDS_WORK = 0x800, // its widgets wait until something runs
    // For the editors and files of signals; the bus does not look at these.
    SIGNAL_RECORDABLE = 0x10,
    SIGNAL_DEBUG = 0x80,
    SIGNAL_EDITS_JOB = 0x100,
    SIGNAL_MAIN = 0x400,
};
enum signal_app {
    APP_INTERN = 0,
    APP_ALL = 1,
    APP_COMMON = 2,
    APP_FOCUS = 4,
    APP_KVN = 8,
    APP_PAD = 16,
    APP_TOOL = 32,
    APP_FINALIZE = 64,
    APP_KVN_CLASSIC = 128,
    APP_KVN_VIEW = 256,
    APP_COMMAND = 512,
};
struct signal_properties { // as they begin: a signal that no table knows, which everybody may send
    const char *name = nullptr;
    const char *icon = nullptr; // null: none
    int app = APP_INTERN;
    int since_version = 0;
    int default_active = 1, active = 1; // its widgets are shown
    int default_sensitive = 0;
    int typ = 0; // 1 push button, 2 toggle, 3 a toggle that only another one switches off
    unsigned states = STATE_ALL;
    unsigned key = 0, modifier = 0; // the default hotkey; 0: none
    unsigned flags = 0;
};
const signal_properties &
script_signal_get_properties(const char *name); // unknown names have one of their own
// A row for a signal that the table does not know, with the values of `properties`; null: those of any
// signal.
const signal_properties &script_signal_add_properties(const char *name, const signal_properties *properties);
const std::vector<signal_properties> &script_signal_get_properties_table();
int kvn_script_signal_enable(const char *name, bool on);    // shows or hides its widgets
void kvn_script_signal_check_config_file(const char *path); // null: the defaults again
const char *kvn_script_app_id_to_str(int app);

void kvn_script_print_signal_list(FILE *file);
int script_signal_cfg_write(const char *path); // the table as a settings file; keeps what else it holds
