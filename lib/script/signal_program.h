#pragma once

#include <functional>

// Buttons and keys can run a hotkey program, a text such as `signal "signal-kvn-single-scan"; wait
// scan_ready;`. The interpreter sets this; without one the program is refused with a log line.
struct signal_program_hooks {
    std::function<int(const char *program)> run; // 0: started; one that runs is stopped first
    std::function<void()> stop;
};
void signal_program_set(signal_program_hooks hooks);
int signal_program_run(const char *program);
void signal_program_stop();
