/*
 * Keeps one list for the whole process of the works that run. Each `running` that holds a kind
 * adds an entry when it is made and takes it out when destroyed; the questions read that list
 * under `mutex`. Waiters sleep on `changed` under a second mutex, `waiting`, and their condition
 * may lock `mutex` inside it, so nobody may lock `waiting` while he holds `mutex`.
 */
#include "commands/activity.h"

#include "commands/awaited.h"
#include "foundation/lang.h"

#include <algorithm>
#include <condition_variable>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

namespace
{

constexpr unsigned PROGRAMS = unsigned{ACTIVE_HOTKEY} | ACTIVE_LUA;

struct work {
    unsigned kind;
    std::string job;
    bool is_ending = false, is_single = false, is_beginning = false;
};

struct register_of_works {
    std::mutex mutex; // of the works
    std::vector<work> works;
    unsigned programs = 0, scans = 0; // that have begun
    std::string trouble;              // of the last scan
    std::map<unsigned, std::string> failures;

    std::mutex waiting; // held while somebody looks whether he may go on
    std::condition_variable_any changed;
    std::vector<std::function<void()>> listeners;
};

register_of_works &all()
{
    static auto *const kept = new register_of_works; // threads may still work when the program ends
    return *kept;
}

// An empty `job` stands for all works. The caller holds `mutex`, because the list is read here
// without a lock.
unsigned kinds_of(const std::vector<work> &works, const std::string &job)
{
    unsigned kinds = 0;
    for (const work &each : works)
        if (job.empty() || each.job == job)
            kinds |= each.kind;
    return kinds;
}

// `how` runs under `mutex`, so it must work on the list it is given: activities() and its like
// would lock the same mutex again. Waiters are woken each time, listeners only when the set of
// kinds differs: a second ACTIVE_PAGES beside the first leaves 0x20 as it was.
void change(const std::function<void(std::vector<work> &works)> &how)
{
    unsigned before = 0, now = 0;
    {
        std::lock_guard lock(all().mutex);
        before = kinds_of(all().works, {});
        how(all().works);
        now = kinds_of(all().works, {});
    }
    std::vector<std::function<void()>> listeners;
    {
        // Whoever found his condition unmet before the change is asleep once this lock is had, so
        // the wake-up below reaches him. The listeners are copied, to be called after the lock is
        // gone.
        std::lock_guard lock(all().waiting);
        if (before != now)
            listeners = all().listeners;
    }
    all().changed.notify_all();
    for (const auto &listener : listeners)
        listener();
}

void note(unsigned kind, const std::string &job, bool work::*what, bool does)
{
    std::lock_guard lock(all().mutex);
    for (work &each : all().works)
        if (each.kind == kind && each.job == job)
            each.*what = does;
}

} // namespace

running::running(activity_kind kind, std::string job) : kind_(kind), job_(std::move(job))
{
    change([this](std::vector<work> &works) {
        works.push_back({kind_, job_});
        all().programs += kind_ & PROGRAMS ? 1 : 0;
        if (kind_ & ACTIVE_ANY_SCAN) {
            ++all().scans;
            // Goes with the new number under one lock, so that activity_scan_failed does not file
            // the text of the scan before under it.
            all().trouble.clear();
        }
    });
}

running::running(running &&other) noexcept : kind_(std::exchange(other.kind_, 0)), job_(std::move(other.job_))
{
}

running &running::operator=(running &&other) noexcept
{
    running before(std::move(*this)); // ends when the new one is there: nobody sees a gap
    kind_ = std::exchange(other.kind_, 0);
    job_ = std::move(other.job_);
    return *this;
}

running::~running()
{
    if (kind_)
        change([this](std::vector<work> &works) {
            works.erase(std::ranges::find_if(
                works, [this](const work &each) { return each.kind == kind_ && each.job == job_; }));
        });
}

void running::ends_soon(bool does)
{
    note(kind_, job_, &work::is_ending, does);
    if (!does)
        activity_changed();
}

void running::is_single(bool does) { note(kind_, job_, &work::is_single, does); }
void running::is_beginning(bool does) { note(kind_, job_, &work::is_beginning, does); }

unsigned activities(const std::string &job)
{
    std::lock_guard lock(all().mutex);
    return kinds_of(all().works, job);
}

unsigned activities_ending()
{
    std::lock_guard lock(all().mutex);
    unsigned ending = 0, going_on = 0;
    for (const work &each : all().works)
        (each.is_ending ? ending : going_on) |= each.kind;
    // A kind of which one work still goes on does not count: with two ACTIVE_PAGES, one of them
    // stopped, both sides hold 0x20 and the result is 0.
    return ending & ~going_on;
}

bool activity_next_step()
{
    const unsigned now = activities();
    // ACTIVE_FINISHING alone, 0x80, says no; together with ACTIVE_PUTTING, 0x180, it says yes.
    return !(now & (unsigned{ACTIVE_ANY_SCAN} | ACTIVE_PAGES | ACTIVE_LOADING)) &&
           (now & ACTIVE_PUTTING || !(now & ACTIVE_FINISHING));
}

bool activity_is_single_scan()
{
    std::lock_guard lock(all().mutex);
    const auto is_scan = [](const work &each) { return (each.kind & ACTIVE_ANY_SCAN) != 0; };
    // all_of holds for an empty list too, so any_of has to find a scan first.
    return std::ranges::any_of(all().works, is_scan) &&
           std::ranges::all_of(all().works,
                               [&](const work &each) { return !is_scan(each) || each.is_single; });
}

bool activity_scan_begins()
{
    std::lock_guard lock(all().mutex);
    return std::ranges::any_of(all().works, &work::is_beginning);
}

bool activity_ends_by_itself()
{
    constexpr unsigned ALWAYS_DO = unsigned{ACTIVE_PAGES} | ACTIVE_LOADING | ACTIVE_FINISHING;
    std::lock_guard lock(all().mutex);
    return std::ranges::all_of(
        all().works, [](const work &each) { return each.is_single || (each.kind & ALWAYS_DO) != 0; });
}

unsigned activity_scans()
{
    std::lock_guard lock(all().mutex);
    return all().scans;
}

void activity_scan_failed()
{
    constexpr size_t KEPT = 100; // for who asks a moment later
    std::lock_guard lock(all().mutex);
    if (!(kinds_of(all().works, {}) & ACTIVE_ANY_SCAN)) // it was refused, and has no number
        return;
    all().failures[all().scans] = all().trouble;
    // The map is sorted by scan number, so its first entry is the oldest.
    if (all().failures.size() > KEPT)
        all().failures.erase(all().failures.begin());
}

void activity_scan_trouble(const std::string &text)
{
    std::lock_guard lock(all().mutex);
    all().trouble = text;
}

std::optional<std::string> activity_scan_failure(unsigned scan)
{
    std::lock_guard lock(all().mutex);
    const auto found = all().failures.find(scan);
    return found == all().failures.end() ? std::nullopt : std::optional(found->second);
}

unsigned activity_program()
{
    std::lock_guard lock(all().mutex);
    return kinds_of(all().works, {}) & PROGRAMS ? all().programs : 0;
}

std::string activity_refusal(unsigned beside)
{
    // The order of the tests decides which reason is told: 0x09, a hotkey program beside a scan,
    // names the hotkey. ACTIVE_FINISHING alone gives the empty text.
    const unsigned hinders = activities() & ~beside;
    if (hinders & ACTIVE_HOTKEY)
        return lang_get_string("hotkey", "Hotkey script active");
    if (hinders & ACTIVE_ANY_SCAN)
        return lang_get_string("scan_status", "Scan active");
    if (hinders & ACTIVE_LUA)
        return lang_get_string("hotkey", "Lua script active");
    if (hinders & (ACTIVE_PAGES | ACTIVE_PUTTING | ACTIVE_LOADING))
        return lang_get_string("img_mng", "Image manager busy");
    return {};
}

void activity_changed()
{
    {
        std::lock_guard lock(all().waiting); // who has just looked, and goes to sleep, hears it, too
    }
    all().changed.notify_all();
}

bool activity_wait(const std::function<bool()> &done, const std::stop_token &stop,
                   std::chrono::milliseconds patience)
{
    std::unique_lock lock(all().waiting);
    // `done` is called with `waiting` held, so it may ask, but must not begin or end a work or set
    // an `awaited`, which would lock it again. When patience ends it is asked once more, and that
    // answer is returned.
    return all().changed.wait_for(lock, stop, patience, done);
}

void activity_listen(std::function<void()> changed)
{
    std::lock_guard lock(all().waiting);
    all().listeners.push_back(std::move(changed));
}
