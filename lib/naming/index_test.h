#pragma once

#include <string>
#include <vector>

// What a job's naming script makes of its pages, before one is scanned. Every file has its whole path.
struct index_test {
    bool compiled = false; // else there is only
    std::string why_not;   // why names are missing; empty: none are, or there is no script
    std::string image_path;
    std::vector<std::string> images, documents; // of one page each, and of several
    // What the job has switched off is here, too, as it would be.
    bool trace_log_on = false, text_files_on = false;
    std::string trace_log; // the file; empty: there is none
    std::vector<std::string> trace_log_lines;
    std::string text_path;               // empty: there are no text files
    std::vector<std::string> text_lines; // each file and its text
    std::string double_name;             // the first file that would be written twice; empty: none
};

// By "num-script" in the directory, with the values of the job that lie beside it.
index_test index_test_run(const std::string &directory, int images = 20);
