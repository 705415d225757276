#pragma once

#include <string>

// What the program was started with. A value stands in the same word as its option: "-i192.0.2.10".
struct classic_options {
    bool help = false;
    bool is_remote = false;                    // started by a scanner, at whose panel the user stands
    std::string url = {};                      // of that scanner
    std::string missing_file = {};             // that should have named it
    std::string job_file = {};                 // to open, without its ending
    std::string scan_dir = {}, scan_file = {}; // of a new job
    std::string addresse = {}, proxy = {};
    bool loop = false; // scans until it is stopped
    bool no_drx_scan = false;
};
extern const char CLASSIC_USAGE[];
classic_options classic_options_read(int argc, const char *const *argv);
