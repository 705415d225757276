#pragma once

#include "platform/worker.h"

#include <string>

// Deletes the work directories of jobs that have left the queue. They may hold thousands of files on a slow
// disk: a directory leaves its place at once, and its files go while the caller does other things. What the
// end of the program leaves of them, the next one deletes.
class finalize_removal
{
public:
    void start(); // once, by the queue that works
    void remove(const std::string &job_id);

private:
    worker background_;
};
