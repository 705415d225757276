#pragma once

#include "platform/descriptor.h"

#include <functional>
#include <string>

// Calls `changed` on the GLib main loop of the thread that made it as soon as a file has come into a
// directory. Nobody tells of what other machines write there: who waits for that looks from time to time,
// too.
class dir_watch
{
public:
    dir_watch(const std::string &directory, std::function<void()> changed);
    ~dir_watch();
    dir_watch(const dir_watch &) = delete;
    dir_watch &operator=(const dir_watch &) = delete;

private:
    const descriptor events_;
    const std::function<void()> changed_;
    unsigned source_ = 0;
};
