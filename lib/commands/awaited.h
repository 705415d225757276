#pragma once

#include <atomic>

void activity_changed(); // wakes whoever is in activity_wait: he looks again

// A value that others wait for with activity_wait (commands/activity.h). Any thread sets it.
template <class T>
class awaited
{
public:
    awaited(T value = {}) : value_(value) {}

    operator T() const { return value_; }
    T operator=(T value)
    {
        value_ = value;
        activity_changed();
        return value;
    }

private:
    std::atomic<T> value_;
};
