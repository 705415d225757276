#pragma once

#include <functional>

// Programs hear of a command by a small process that ends as soon as it has been carried out. These tell
// whether the script behind it is still there.

// The process group of the script, or other program, that has run this process. It lasts until all that the
// script has started has ended, also in pipes and `$(...)`. 0: the process leads its own group, as what a
// person types at a shell, or the system does not tell, as of another container. One that was killed while it
// waited has no script that knows of its command: that is told as a group that has ended.
int calling_script(int process);
bool script_runs(int group);

// Runs `work` on the GUI thread 3 seconds after the script behind this process has ended. Never without a
// script, or once this has gone. Some programs run each command in a process group of its own, which ends
// with it: until a second one has come from the same group as `before`, that has 30 seconds.
class script_watch
{
public:
    script_watch(int process, std::function<void()> work, const script_watch *before = nullptr);
    ~script_watch();
    script_watch(const script_watch &) = delete;
    script_watch &operator=(const script_watch &) = delete;

private:
    bool look();

    const int script_;
    const std::function<void()> work_;
    int patience_; // intervals
    unsigned timer_ = 0;
};
