#pragma once

#include <functional>

// Buttons and keys can run a hotkey program, a text such as `signal "signal-kvn-single-scan"; wait
// scan_ready;`. The interpreter sets this; without one the program is refused with a log line.
using signal_program_func = std::function<int(const char *program)>; // 0: started
void signal_program_set(signal_program_func run);
int signal_program_run(const char *program);
