#pragma once

#include <string>
#include <vector>

// Recording: while it is on, every signal that may be recorded is kept as a line of a hotkey program, which
// can be saved and replayed.

void kvn_script_signal_set_record(bool on);
bool kvn_script_signal_get_record();
void kvn_script_signal_record_add(const char *name, const char *message);
void kvn_script_signal_record_add_command(const char *command); // such as "wait scan_ready"
const std::vector<std::string> &kvn_script_signal_record_list();

void script_record_init(); // its own signals, and those of the workspaces

// For testers: plays a file of signals, and sends random ones until the program ends.
int kvn_script_signal_file_test(const char *path);
void kvn_script_signal_file_test_stop();
void kvn_script_signal_random_test();
