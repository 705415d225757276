#pragma once

#include <string>

// The options of the main program. Most are switches of global_prop, which the windows read.

struct korvane_options {
    std::string job;         // to open at the start
    std::string signal_file; // a recorded signal script, played at the start
    std::string theme;       // a gtkrc file
    int signal_tests = 0;    // windows in which signals are tried
    bool random_test = false, log_to_stdout = false;

    // One that prints something, and ends the program: its list, or its help, into `output`.
    enum { NOTHING, HELP, STATUS_TEXTS, INDEX_LIST, SIGNALS, ICONS, TESSERACT_LANGUAGES } print = NOTHING;
    std::string output; // empty: standard output
    bool crash = false; // to see what the log has of it
};
korvane_options korvane_options_read(int argc, char **argv);

extern const char KORVANE_USAGE[];
