#pragma once

#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>

// Deletes the work directories of jobs that have left the queue. They may hold thousands of files on a slow
// disk: a directory leaves its place at once, and its files go while the caller does other things. What the
// end of the program leaves of them, the next one deletes.
class finalize_removal
{
public:
    void start(); // once, by the queue that works
    void remove(const std::string &job_id);

private:
    void run(const std::string &parent, const std::stop_token &stop);

    std::mutex mutex_;
    std::condition_variable_any changed_;
    bool has_work_ = true;
    std::jthread thread_; // the last member: it uses the others
};
