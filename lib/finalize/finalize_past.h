#pragma once

#include "finalize/finalize_command.h"

#include <functional>
#include <string>
#include <unordered_map>
#include <unordered_set>

// The part of a command file that an earlier run has finished, for the run that goes on behind it. A finished
// command's files are on the disk, unless somebody took them away since. Then they are made again, as long as
// what they are made of is still the same.
class finalize_past
{
public:
    // Learns what became of each file up to this position. 0, or a finalize_err with the reason in `message`.
    int look_back(const std::string &capture_path, int recorded, std::string &message);

    enum fate { THERE, MAKE_AGAIN, LOST };
    // `is_gone`: somebody took it away, or its name is another job's.
    fate fate_of(const finalize_command &finished, const std::function<bool(const std::string &)> &is_gone);

private:
    struct event {
        int at;
        bool removed;
    };
    bool happened_later(const std::string &path, int at) const;
    bool removed_later(const std::string &path, int at) const;

    std::unordered_map<std::string, event> last_; // of each path
    std::unordered_set<std::string> made_again_;
};
