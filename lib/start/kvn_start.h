#pragma once

#include "config/kvn_env.h"
#include "config/kvn_version.h"

#include <functional>

// The start and the end of a program, in the order that everything else relies on: the portable layout, the
// directories and variables, the language, the question after a crash, the log, the shipped templates, the
// users and their rights, the scanners.

struct kvn_start_options {
    const char *log_variable = nullptr; // names the program's log file, such as "KVN_LOG_FILE"; null: no log
    bool log_to_stdout = false;
    // The first start of an installation shows the user its directories and scanner. Null: it asks nothing.
    std::function<void()> setup = {};
    std::function<void()> save_crash_log = {}; // when the user wants the logs of the run that crashed
    // That question comes once the main loop runs, for a program that works without anybody at the screen:
    // after a power cut, its work must not wait for the answer.
    bool ask_in_main_loop = false;
};

// Builds KVN_ENV. False when the program cannot run; the user has then been told why.
bool kvn_read_env(const kvn_start_options &options);
// The same for the classic scanning program, which opens its log and settings itself.
void kvn_read_env_classic();

// What works this program from outside, such as the scanner's panel. It listens once it is started
// (remote/kvn_remote_ctrl.h). Before the first window. `own_scanner`: the setting with the address of one
// that need not be in the list of scanners.
void kvn_make_remote_ctrl(const char *own_scanner = nullptr);

// Stops what the environment runs: remote control, scanner events, user rights.
void kvn_env_deinit();
// Writes and closes the settings, and closes the log. Then the program can be started again, while this one
// waits until its scanner is free.
void kvn_env_free();
