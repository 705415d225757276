#include "script/script_state.h"

#include "commands/activity.h"
#include "foundation/clv_str.h"
#include "platform/gui_call.h"
#include "script/signal_call.h"
#include "script/signal_widgets.h"

#include <atomic>
#include <strings.h>
#include <utility>

namespace
{

struct state_row {
    const char *name;
    unsigned state;
};
constexpr state_row script_states[] = {
    {"state-none", STATE_NONE},
    {"state-test", STATE_TEST},
    {"state-job-mode", STATE_JOB_MODE},
    {"state-scan-ready", STATE_SCAN_READY},
    {"state-scan-active", STATE_SCAN_ACTIVE},
    {"state-viewer", STATE_VIEWER},
    {"state-hotkey", STATE_HOTKEY},
};

// Changed on the GUI thread, read by all.
std::atomic<unsigned> current_state = STATE_NONE;
std::atomic<bool> hotkey_active = false;
// Of the GUI thread.
unsigned default_state = STATE_NONE;
unsigned working = 0; // the kinds of work that the windows know of

void change(const void *owner, unsigned state)
{
    gui_call([&] {
        current_state = state;
        kvn_script_signal_update_sensitive();
        kvn_script_signal_send({.name = "signal-script-state-changed", .owner = owner, .is_frequent = true});
    });
}

void follow_activity()
{
    static bool is_busy = false;
    if (std::exchange(is_busy, activities() != 0) != is_busy)
        for (const char *const ends_work : {"signal-stop", "signal-batch-stop"})
            kvn_script_signal_update_sensitive(ends_work);
    static unsigned before = STATE_NONE; // of a layout that has set its state itself
    const unsigned now = activities() & ACTIVE_WORK, last = std::exchange(working, now);
    if (now == last)
        return;
    if (!last)
        before = current_state;
    if (now)
        change(nullptr, STATE_SCAN_ACTIVE);
    else if (default_state != STATE_NONE)
        change(nullptr, default_state);
    else if (current_state == STATE_SCAN_ACTIVE)
        change(nullptr, before);
}

} // namespace

void script_state_init()
{
    static bool is_following = false;
    if (!std::exchange(is_following, true))
        activity_listen([] { gui_post(follow_activity, G_PRIORITY_HIGH); }); // before the next click
}

unsigned kvn_script_get_state_mask(const char *name)
{
    for (const state_row &row : script_states)
        if (name && clv_str_same(name, row.name))
            return row.state;
    return STATE_NONE;
}

void kvn_script_change_state(const void *owner, const char *name)
{
    change(owner, name ? kvn_script_get_state_mask(name) : current_state.load());
}

void kvn_script_change_state_by_id(const void *owner, unsigned state) { change(owner, state); }

unsigned kvn_script_signal_get_current_state() { return current_state; }

void script_signal_set_default_state(unsigned state)
{
    default_state = state;
    working = activities() & ACTIVE_WORK;
    change(nullptr, working ? unsigned{STATE_SCAN_ACTIVE} : state);
}

unsigned script_signal_get_default_state() { return default_state; }

void kvn_script_signal_set_hotkey_active(bool on) { hotkey_active = on; }

bool kvn_script_signal_get_hotkey_active() { return hotkey_active; }
