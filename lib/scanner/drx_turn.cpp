#include "scanner/drx_turn.h"

#include "foundation/log.h"

#include <algorithm>
#include <condition_variable>
#include <glib.h>
#include <mutex>
#include <utility>
#include <vector>

namespace
{
// A listener's question and the end of a session take some hundredths of a second, with a slow scanner some
// seconds. Windows must not stand still even for that.
std::chrono::seconds patience() { return std::chrono::seconds(g_main_context_is_owner(nullptr) ? 0 : 5); }

struct turns {
    std::mutex mutex; // guards all turns
    std::condition_variable_any changed;
    std::vector<const drx_turn *> all;
};
auto &now = *new turns; // connections may live until the very end of the program
} // namespace

drx_turn::drx_turn(std::string address, kind whose) : address_(std::move(address)), kind_(whose)
{
    std::lock_guard lock(now.mutex);
    now.all.push_back(this);
    now.changed.notify_all();
}

drx_turn::~drx_turn()
{
    std::lock_guard lock(now.mutex);
    std::erase(now.all, this);
    now.changed.notify_all();
}

bool drx_turn::meets(const drx_turn &other) const
{
    return address_ == EVERYWHERE || other.address_ == EVERYWHERE || address_ == other.address_;
}

bool drx_turn::is_others() const
{
    return std::ranges::any_of(now.all,
                               [this](const drx_turn *each) { return each->kind_ == OTHER && meets(*each); });
}

bool drx_turn::ends_soon() const { return has_begun_ && (kind_ == LISTENER || is_ending_); }

bool drx_turn::comes(const std::stop_token &stop)
{
    std::unique_lock lock(now.mutex);
    if (kind_ == LISTENER)
        return !is_others();
    const auto is_free = [this] {
        return std::ranges::none_of(
            now.all, [this](const drx_turn *each) { return each->ends_soon() && meets(*each); });
    };
    if (!now.changed.wait_for(lock, stop, patience(), is_free) && !stop.stop_requested())
        LogPrint(LOG_TIME, "drx_turn: WARNING >%s< the last session has not ended yet\n", address_.c_str());
    return !stop.stop_requested();
}

bool drx_turn::begins()
{
    std::lock_guard lock(now.mutex);
    return has_begun_ = kind_ == OTHER || !is_others();
}

void drx_turn::ends()
{
    std::lock_guard lock(now.mutex);
    is_ending_ = true;
}

bool drx_turn::ends_within(std::chrono::milliseconds time, const std::stop_token &stop) const
{
    std::unique_lock lock(now.mutex);
    return now.changed.wait_for(lock, stop, time, [this] { return is_others(); });
}

bool drx_turn::can_wait()
{
    std::lock_guard lock(now.mutex);
    return patience().count() > 0 && std::ranges::any_of(now.all, &drx_turn::ends_soon);
}
