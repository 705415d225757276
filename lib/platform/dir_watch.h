#pragma once

#include "platform/descriptor.h"

#include <functional>
#include <string>

// Calls `changed` on the GLib main loop of the thread that made it as soon as a file with this ending has
// come into a directory: whoever looks there then may write other files, such as its lock, without waking
// itself. Nobody tells of what other machines write there: who waits for that looks from time to time, too.
class dir_watch
{
public:
    dir_watch(const std::string &directory, std::string ending, std::function<void()> changed);
    ~dir_watch();
    dir_watch(const dir_watch &) = delete;
    dir_watch &operator=(const dir_watch &) = delete;

private:
    bool read_events(); // true: one of them was such a file

    const descriptor events_;
    const std::string ending_;
    const std::function<void()> changed_;
    unsigned source_ = 0;
};
