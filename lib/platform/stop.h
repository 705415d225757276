#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stop_token>

// Everything that can be stopped takes a std::stop_token and looks at it between its steps. A wait that
// a stop must end goes through here, or through std::condition_variable_any, which takes the token itself.

// Sleeps for `time`, or until a stop is asked for: then true.
inline bool stop_wait(const std::stop_token &stop, std::chrono::milliseconds time)
{
    std::mutex mutex;
    std::condition_variable_any woken;
    std::unique_lock lock(mutex);
    woken.wait_for(lock, stop, time, [] { return false; });
    return stop.stop_requested();
}
