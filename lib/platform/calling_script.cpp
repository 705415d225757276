/*
 * Finds the process group behind a command from /proc and calls back once that group is gone.
 * calling_script gives the group, script_runs tells whether a living process is left in it, and
 * script_watch asks that from a GLib timer until its patience runs out. The work is done once at
 * most, since look then ends the timer.
 */
#include "platform/calling_script.h"

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <glib.h>
#include <string>
#include <utility>

namespace
{

struct process_place {
    std::string name;
    int parent = 0, group = 0; // 0: there is no such process
    bool has_ended = false;    // and its parent, which may never ask, does not know it yet
};

process_place place_of(int process)
{
    std::ifstream file("/proc/" + std::to_string(process) + "/stat"); // 12 (a name) S 11 12
    const std::string status{std::istreambuf_iterator(file), {}};
    const size_t begin = status.find('('), end = status.rfind(')'); // a name can hold anything
    process_place place;
    char state = 0;
    if (end != std::string::npos &&
        sscanf(status.c_str() + end, ") %c %d %d", &state, &place.parent, &place.group) == 3)
        place.name = status.substr(begin + 1, end - begin - 1);
    place.has_ended = state == 'Z' || state == 'X';
    return place;
}

} // namespace

int calling_script(int process)
{
    const process_place its = place_of(process), above = place_of(its.parent);
    if (its.has_ended || (kill(process, 0) != 0 && errno == ESRCH))
        return process;
    if (its.group == process)
        return 0;
    // With a script in group 50, timeout as process 60 in group 60 and the command as 61 in that
    // group, the parent of timeout leads back to 50.
    return its.group == its.parent && above.name == "timeout" // which has made the group for this command
               ? place_of(above.parent).group
               : its.group;
}

// The group must not be 0, which kill would take as the caller's own.
bool script_runs(int group)
{
    const auto is_one = [group](const process_place &place) {
        return place.group == group && !place.has_ended;
    };
    if (kill(-group, 0) != 0 && errno == ESRCH)
        return false;
    // kill also finds a group in which only zombies are left, so a living member has to be seen.
    // The leader is asked first, as that saves the walk through /proc.
    if (is_one(place_of(group)))
        return true;
    std::error_code gone;
    for (std::filesystem::directory_iterator at("/proc", gone), none; at != none; at.increment(gone))
        if (const int process = atoi(at->path().filename().c_str()); process && is_one(place_of(process)))
            return true;
    return false;
}

script_watch::script_watch(int process, std::function<void()> work, const script_watch *before)
    : script_(calling_script(process)), work_(std::move(work))
{
    constexpr guint INTERVAL = 250; // milliseconds
    constexpr int SHORT = 12, LONG = 120;
    const bool may_be_one_step = !(before && before->script_ == script_) && script_ && script_runs(script_);
    patience_ = may_be_one_step ? LONG : SHORT;
    if (script_)
        timer_ = g_timeout_add(
            INTERVAL, [](gpointer self) -> gboolean { return static_cast<script_watch *>(self)->look(); },
            this);
}

script_watch::~script_watch()
{
    if (timer_)
        g_source_remove(timer_);
}

bool script_watch::look()
{
    // Only looks that find no running script use up patience: with 12, the twelfth does the work,
    // after 12 times 250 ms.
    if (script_runs(script_) || --patience_ > 0)
        return G_SOURCE_CONTINUE;
    // GLib removes the source itself on G_SOURCE_REMOVE, so the destructor must not do it again.
    timer_ = 0;
    const auto work = work_; // which may end this
    work();
    return G_SOURCE_REMOVE;
}
