/*
 * Runs one job on a thread of its own, first generating the command file and then executing it,
 * and passes progress and outcome to the report function. A stop travels the other way: stop()
 * stores the cause and triggers the token, stop_test() turns the cause into an error code, and
 * work() turns the code that comes back into the final status. A pause, for example, goes from
 * FINALIZE_THREAD_PAUSE through FINALIZE_PAUSED to FINALIZE_STATUS_PAUSE.
 */
#include "finalize/finalize_thread.h"

#include "config/global_prop.h"
#include "finalize/finalize_create_job_file.h"
#include "finalize/finalize_exec.h"
#include "foundation/log.h"
#include "platform/gui_call.h"

#include <new>
#include <system_error>

finalize_thread::finalize_thread(std::string job_id, std::function<void(const finalize_report &)> report)
    : job_id_(std::move(job_id)), report_(std::move(report))
{
}

finalize_thread::~finalize_thread()
{
    stop(FINALIZE_THREAD_DESTROY);
    wait();
}

void finalize_thread::wait()
{
    // Keyed by the same `this` as the gui_caller in run(); the two have to change together.
    if (thread_.joinable())
        gui_call_while(this, [this] { thread_.join(); });
}

bool finalize_thread::start()
{
    // Set before the thread exists: a short job could otherwise clear it first and then seem busy
    // for good, and a stop() right after the start would be ignored.
    busy_ = true;
    try {
        thread_ = std::thread(&finalize_thread::run, this);
    } catch (const std::system_error &error) {
        busy_ = false;
        LogPrint(LOG_TIME, "finalize_thread: ERROR %s: no thread: %s\n", job_id_.c_str(), error.what());
        return false;
    }
    return true; // it may have ended already
}

void finalize_thread::stop(finalize_request cause)
{
    if (!busy_)
        return;
    LogPrint(LOG_TIME, "finalize_thread: %s: %s\n", job_id_.c_str(), finalize_status_str(cause));
    // The cause comes before the token, so that whoever the token wakes finds it in stop_test(). A
    // later cause replaces an earlier one that has not been read yet.
    request_ = cause;
    stop_.request_stop();
}

void finalize_thread::run()
{
    const gui_caller its(this);
    finalize_report last;
    // An exception that left the thread's function would end the whole program, so it becomes a
    // final report with an error.
    try {
        last = work();
    } catch (const std::exception &error) {
        LogPrint(LOG_TIME, "finalize_thread: ERROR %s: %s\n", job_id_.c_str(), error.what());
        last.status = FINALIZE_STATUS_ERROR;
        const bool is_memory = dynamic_cast<const std::bad_alloc *>(&error);
        last.error = is_memory ? FINALIZE_ERR_MEMORY : FINALIZE_ERR_UNEXPECTED;
        last.reason = is_memory ? "" : error.what();
    }
    LogPrint(LOG_TIME, "finalize_thread: %s: status %d, error %d\n", job_id_.c_str(), last.status,
             last.error);
    // Comes before `busy_` is cleared: once busy() is false again, the last report has been
    // delivered.
    report_(last);
    busy_ = false;
}

finalize_report finalize_thread::work()
{
    finalize_report last;
    finalize_control control;
    control.stop = stop_.get_token();
    control.explain = [&last](const std::string &what) { last.reason = what; };
    auto enter = [&](finalize_phase phase) {
        last.phase = phase;
        // Keeps the latest progress in `last` as well, so that the final report says how far the
        // job came.
        control.stop_test = [this, phase, &last](const finalize_progress &progress) {
            last.progress = progress;
            return stop_test(phase, progress);
        };
        report_(last);
    };

    enter(PHASE_CREATE);
    last.error = finalize_create_job_file(job_id_.c_str(), control);
    if (!last.error) {
        enter(PHASE_EXECUTE);
        const finalize_exec_result result =
            finalize_exec_job_file(job_id_.c_str(), control, global_prop.error_collection_mode);
        last.error = result.code;
        last.status = result.status;
    }
    switch (last.error) {
    case 0: break;
    case FINALIZE_STOPPED: last.status = FINALIZE_STATUS_ABORTED; break;
    case FINALIZE_PAUSED: last.status = FINALIZE_STATUS_PAUSE; break;
    case FINALIZE_DESTROYED: last.status = FINALIZE_STATUS_WAIT; break;
    default: last.status = FINALIZE_STATUS_ERROR;
    }
    return last;
}

int finalize_thread::stop_test(finalize_phase phase, const finalize_progress &progress)
{
    switch (request_) {
    case FINALIZE_THREAD_STOP: return FINALIZE_STOPPED;
    case FINALIZE_THREAD_PAUSE: return FINALIZE_PAUSED;
    case FINALIZE_THREAD_DESTROY: return FINALIZE_DESTROYED;
    default: report_({phase, progress}); return 0;
    }
}
