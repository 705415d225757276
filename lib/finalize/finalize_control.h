#pragma once

#include <functional>
#include <stop_token>
#include <string>

// How a worker follows a run, and ends it. The generator and the executor take the same.

struct finalize_progress {
    int images = 0;   // in the job
    int position = 0; // of the current one
    int errors = 0;   // collected so far
};

struct finalize_control {
    // Asked before every command and after every generated page, by one thread at a time, and once more after
    // each stop. 0: go on; else the run ends with this code: FINALIZE_STOPPED, _PAUSED or _DESTROYED. It must
    // return soon. None: a stop is FINALIZE_STOPPED.
    std::function<int(const finalize_progress &)> stop_test = {};
    // Ends whatever the run is waiting for, above all a child process. Set the answer of stop_test first,
    // then request the stop.
    std::stop_token stop = {};
    // What failed, for the user: the page and the value. The last one belongs to the run's error.
    std::function<void(const std::string &what)> explain = {};
};
