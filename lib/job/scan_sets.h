#pragma once

#include <string>
#include <vector>

// The scanner's settings that a job keeps in its file "settings": those of its last scans, and for each
// scanner once more. All texts are value strings (parameters/drx_par_str.h). Without settings, as there is no
// scanner, an empty text leaves what is stored.

struct scan_set {
    std::string settings = {}, fixed = {};
    std::string tool_front = {}, tool_back = {}; // the regions that were drawn in the scan tool
    int tool_duplex = 0;                         // it shows both sides

    bool operator==(const scan_set &) const = default;
};

// `scanner` may be empty. 0, or 1: not stored.
int scan_sets_write(const std::string &job_files, const std::string &scanner, const scan_set &set);
// Also as those of the template that the job's files go into. The default is only written where it is
// missing.
int scan_sets_write_template(const std::string &job_files, const scan_set &set);
// What is kept for single scanners goes: with any of them, the jobs of a template begin with its settings.
int scan_sets_forget_scanners(const std::string &template_files);
// To be applied in this order: what the job has, then what it has for the scanner.
std::vector<scan_set> scan_sets_read(const std::string &job_files, const std::string &scanner);

// Settings to go back to; empty: the job has none.
std::string scan_sets_get_template(const std::string &job_files);
std::string
scan_sets_get_default(const std::string &job_files); // from now on those of the last scan, without one
int scan_sets_set_default(const std::string &job_files, const std::string &settings);
