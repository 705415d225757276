#pragma once

#include <chrono>

// A stop-watch, started when it is made. The clock never jumps, whatever happens to the time of day.
struct clv_time {
    std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
};

inline double clv_time_get_runtime_msec(const clv_time &watch)
{
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - watch.start).count();
}

inline double clv_time_get_runtime_sec(const clv_time &watch)
{
    return clv_time_get_runtime_msec(watch) / 1000;
}
