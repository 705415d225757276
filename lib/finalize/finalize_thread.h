#pragma once

#include "finalize/finalize_control.h"
#include "finalize/finalize_err.h"

#include <atomic>
#include <functional>
#include <stop_token>
#include <string>
#include <thread>

// The worker of one job: a thread that generates the job's command file and executes it.

enum finalize_phase { PHASE_NONE, PHASE_CREATE = 1, PHASE_EXECUTE = 2 };

struct finalize_report {
    finalize_phase phase = PHASE_CREATE;
    finalize_progress progress = {};
    // The last report, and no other, has a status: _READY, _DELETED, _FINALIZED_DELETED, _ERROR, _ABORTED,
    // _PAUSE, or _WAIT when the program ends: the next one goes on.
    finalize_status status = FINALIZE_STATUS_NONE;
    int error = 0;           // a finalize_err
    std::string reason = {}; // of it: what, and at which page
};

class finalize_thread
{
public:
    // `report` runs on the worker's thread.
    finalize_thread(std::string job_id, std::function<void(const finalize_report &)> report);
    ~finalize_thread(); // ends a running job as FINALIZE_THREAD_DESTROY does, and waits for it
    finalize_thread(const finalize_thread &) = delete;
    finalize_thread &operator=(const finalize_thread &) = delete;

    bool start(); // once; false: there is no thread to be had
    // Returns at once; the worker ends at its next command. A running program is ended.
    void stop(finalize_request cause);
    void wait(); // until it has ended
    bool busy() const { return busy_; }
    const std::string &job_id() const { return job_id_; }

private:
    void run();
    finalize_report work();
    int stop_test(finalize_phase phase, const finalize_progress &progress);

    const std::string job_id_;
    const std::function<void(const finalize_report &)> report_;
    std::atomic<finalize_request> request_ = FINALIZE_THREAD_NONE;
    std::atomic<bool> busy_ = false;
    std::stop_source stop_;
    std::thread thread_;
};
