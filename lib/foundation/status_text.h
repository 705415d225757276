#pragma once

#include <cstdio>
#include <string>

// What each result code means to the user, in his language: errors of the scanner, of the network, of the
// program, and the steps of a scan.

enum status_severity { SEVERITY_MESSAGE = 0, SEVERITY_ERROR = 1, SEVERITY_WARNING = 2, SEVERITY_INFO = 3 };

struct status_text {
    int severity;
    std::string text;
};
status_text status_get_str(unsigned code); // unknown codes have a text too
bool status_has_text(unsigned code);
void status_print_msg(FILE *file); // all of them, a line each

unsigned clv_drx_scan_to_kvn_stat(int step); // the code of a scan engine's step
