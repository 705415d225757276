#include "config/job_counter.h"

#include "config/cfg.h"
#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "foundation/log.h"
#include "platform/descriptor.h"
#include "platform/file_lock.h"
#include "platform/share_with_group.h"

#include <algorithm>
#include <fcntl.h>
#include <limits>

namespace
{

// One program at a time works on the counters. The others wait, for as long as a small file is written. The
// lock is on a file that is open for writing: only such a lock holds between the machines that share a
// network disk.
class counters_lock
{
public:
    counters_lock() : file_(open_file()) { held_ = file_.fd >= 0 && file_lock_wait(file_.fd); }
    bool held() const { return held_; }

private:
    static int open_file()
    {
        const std::string path = KVN_ENV.path_cfg_job_counter + "/.lock";
        const int fd = make_file(path, O_RDWR | O_NOFOLLOW);
        return fd < 0 ? open(path.c_str(), O_RDONLY | O_CLOEXEC) : fd; // another user's
    }

    const descriptor file_;
    bool held_ = false;
};

// Names come from scripts and messages: none leads out of the folder.
std::string file_of(const std::string &name)
{
    const std::string &folder = KVN_ENV.path_cfg_job_counter;
    const bool plain = !name.empty() && name.front() != '.' && name.find('/') == std::string::npos;
    return plain && !folder.empty() ? folder + "/" + name : "";
}

std::optional<int> last_number(kvn_cfg &counter, const std::string &name)
{
    if (!kvn_cfg_search_item(counter.root, name))
        return {};
    return kvn_cfg_id_get_int(counter.root, name, 0);
}

int after(int last) { return last < std::numeric_limits<int>::max() ? last + 1 : last; }

// `choose` gets the last number, if there is one.
template <class Choose>
std::optional<int> count(const std::string &name, Choose choose)
{
    const auto failed = [&](const char *why) {
        LogPrint(LOG_TIME, "job_counter: ERROR >%s< %s\n", name.c_str(), why);
        return std::nullopt;
    };
    const std::string path = file_of(name);
    if (path.empty())
        return failed("is no name for a counter");
    const counters_lock lock;
    if (!lock.held())
        return failed("cannot be locked");
    const auto counter = kvn_cfg_new(path.c_str(), LOCK_MODE_NONE);
    if (counter->read_error)
        return failed("cannot be read");
    const int number = choose(last_number(*counter, name));
    if (kvn_cfg_id_set_int(counter->root, name, number) != KVN_CFG_OK || kvn_cfg_write(*counter) != CFG_OK)
        return failed("cannot be written");
    return number;
}

} // namespace

int job_counter_next(const std::string &name, int first)
{
    const std::string path = file_of(name);
    const auto counter = path.empty() ? nullptr : kvn_cfg_read(path.c_str());
    const std::optional<int> last = counter ? last_number(*counter, name) : std::nullopt;
    return last ? after(*last) : first;
}

std::optional<int> job_counter_take(const std::string &name, int expected)
{
    return count(
        name, [&](std::optional<int> last) { return last && *last >= expected ? after(*last) : expected; });
}

bool job_counter_set(const std::string &name, int value)
{
    return count(name, [&](std::optional<int>) { return value; }).has_value();
}
