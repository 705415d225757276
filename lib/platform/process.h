#pragma once

#include <chrono>
#include <functional>
#include <stop_token>
#include <string>
#include <vector>

// How a child process is run. Its argument vector goes to the system as it is: no shell ever sees it.
struct process_options {
    std::string directory;                // working directory; empty: the caller's
    std::string log_file;                 // receives standard output and error, appended; empty: the caller's
    std::stop_token stop = {};            // a stop ends the child and everything it started
    std::chrono::milliseconds timeout{0}; // 0: it may take as long as it wants
    std::string owner = {};               // what process_end_owned finds it by
    bool is_one_of_many = false; // at once: it takes one processor, and leaves that to the user's own work
};

enum class process_end { exited, killed, stopped, timed_out, not_started };

struct process_result {
    process_end end = process_end::not_started;
    int status = 0; // exit status; the signal's number when killed; errno when not started

    bool ok() const { return end == process_end::exited && status == 0; }
};

// Sets a variable of this program and of those that it starts from now on, while other threads start some.
void process_setenv(const char *name, const std::string &value);

// Runs a program, found on the PATH, and waits for its end. It speaks no language of the user's: what it
// writes and reads is the same everywhere. It gets a process group of its own, which a stop or the time-out
// ends with SIGTERM and, two seconds later, with SIGKILL.
process_result process_run(const std::vector<std::string> &arguments, const process_options &options = {});

// Ends the programs that were run for this owner, and all that they started, and waits for their end. When we
// are killed, our children are not: whoever does their work again calls this first. False: one does not end.
bool process_end_owned(const std::string &owner);

// Starts a program that goes on by itself, such as a viewer. 0, or the errno that kept it from starting.
int process_start(const std::vector<std::string> &arguments, const char *directory = nullptr);

// Opens a document, folder or web page with the program that the user has chosen for it.
// 0, or the errno that kept the opener from starting.
int open_document(const char *path_or_url);
// Hears, from another thread, of one that no program opens: the opener starts all the same. Set at the start.
void open_document_set_failed(std::function<void(const std::string &document)> tell);
