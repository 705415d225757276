#pragma once

#include "image/kvn_copy.h"

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <string>
#include <thread>

// Writes copies of pages while the job goes on with its next commands: a document of all pages, which takes
// as long as their copies, is made beside them.
class finalize_copies
{
public:
    // Lends a hand while much is still to be written, so that a job can be stopped and shows how far it is.
    void add(const kvn_copy &page, const std::string &file);
    // Returns when all are written, but not yet synced. False: one failed, for the reason in errno; those
    // behind it were not begun, and no later one will be.
    bool wait();
    const std::string &failed() const { return failed_; } // its files, for messages, after `wait`

private:
    struct copy {
        kvn_copy page;
        std::string file;
        int64_t size;
    };
    void run(const std::stop_token &stop);
    bool write_next(std::unique_lock<std::mutex> &lock); // false: another thread has the last one

    std::mutex mutex_; // guards what follows
    std::condition_variable_any changed_;
    std::deque<copy> waiting_;
    int64_t ahead_ = 0; // bytes that are not yet written
    int error_ = 0;     // the errno of the first failure
    std::string failed_;
    std::jthread writer_; // from the first copy on; the last member: it uses the others
};
