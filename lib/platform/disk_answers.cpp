/*
 * Tests a path with stat in a detached thread and waits for it only for a given time. Looks that
 * hang stay in a shared list, where later calls for the same path or one below it find them. The
 * thread itself takes its look out of the list and wakes those that wait.
 */
#include "platform/disk_answers.h"

#include <algorithm>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <sys/stat.h>
#include <system_error>
#include <thread>
#include <vector>

namespace
{

struct look {
    std::string path;
    std::chrono::steady_clock::time_point begun = std::chrono::steady_clock::now();
    bool has_ended = false;
};

// Never destroyed: a look may outlive the program's end.
auto &mutex = *new std::mutex; // guards what follows
auto &changed = *new std::condition_variable_any;
auto &looks = *new std::vector<std::shared_ptr<look>>; // that have not come back

std::shared_ptr<look> look_at(const std::string &path)
{
    // The added slash lets "/net/a" stand for "/net/a/b" but not for "/net/ab".
    const auto around = std::ranges::find_if(
        looks, [&path](const auto &one) { return (path + '/').starts_with(one->path + '/'); });
    if (around != looks.end())
        return *around;
    const auto its = std::make_shared<look>(path);
    std::thread([its] {
        struct stat status;
        (void)stat(its->path.c_str(), &status);
        const std::lock_guard lock(mutex);
        its->has_ended = true;
        std::erase(looks, its);
        changed.notify_all();
    }).detach();
    return looks.emplace_back(its);
}

} // namespace

bool disk_answers(const std::string &path, std::chrono::milliseconds time, const std::stop_token &stop)
{
    std::unique_lock lock(mutex);
    try {
        const auto its = look_at(path);
        // The time counts from the start of the look: with one second, a call that joins a look
        // hanging for two returns false at once.
        return changed.wait_until(lock, stop, its->begun + time, [&its] { return its->has_ended; });
    } catch (const std::system_error &) { // no thread to be had: the path is simply used
        return true;
    }
}
