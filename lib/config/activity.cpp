/*
 * Wakes waiting threads and calls the registered listeners after each change. One set of mutex,
 * condition and listeners serves all callers.
 */
#include "config/activity.h"

#include <condition_variable>
#include <mutex>
#include <vector>

namespace
{

struct watchers {
    std::mutex mutex;
    std::condition_variable_any changed;
    std::vector<std::function<void()>> listeners;
};

watchers &all()
{
    static auto *const kept = new watchers; // threads may still work when the program ends
    return *kept;
}

} // namespace

void activity_changed()
{
    std::vector<std::function<void()>> listeners;
    {
        // The caller changed its word before this lock, so a waiter sees it or is already asleep.
        std::lock_guard lock(all().mutex);
        // Copied, so that listeners run unlocked.
        listeners = all().listeners;
    }
    all().changed.notify_all();
    for (const auto &listener : listeners)
        listener();
}

bool activity_wait(const std::function<bool()> &done, const std::stop_token &stop)
{
    std::unique_lock lock(all().mutex);
    return all().changed.wait(lock, stop, done);
}

void activity_listen(std::function<void()> changed)
{
    std::lock_guard lock(all().mutex);
    all().listeners.push_back(std::move(changed));
}
