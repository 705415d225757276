#pragma once

#include <atomic>
#include <functional>
#include <stop_token>

// What the program is doing, in words that any thread sets and clears. Each change wakes whoever waits for
// it.

void activity_changed();

// Waits until `done` holds, which looks at such words. False: a stop came first.
bool activity_wait(const std::function<bool()> &done, const std::stop_token &stop);

// From now on called after each change, on the thread that made it. Once at the start of a module.
void activity_listen(std::function<void()> changed);

template <class T>
class activity
{
public:
    activity(T value = {}) : value_(value) {}

    operator T() const { return value_; }
    T operator=(T value) { return value_ = value, tell(value); }
    T operator|=(T bits) { return tell(value_ |= bits); }
    T operator&=(T bits) { return tell(value_ &= bits); }

private:
    std::atomic<T> value_;

    static T tell(T value)
    {
        activity_changed();
        return value;
    }
};
