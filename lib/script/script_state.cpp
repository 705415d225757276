#include "foundation/clv_str.h"
#include "platform/gui_call.h"
#include "script/script_signal.h"

#include <atomic>
#include <strings.h>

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
std::atomic<unsigned> current_state = STATE_NONE, default_state = STATE_NONE;
std::atomic<bool> hotkey_active = false;

void change(const void *owner, unsigned state)
{
    gui_call([&] {
        current_state = state;
        kvn_script_signal_update_sensitive();
        kvn_script_signal_send({.name = "signal-script-state-changed", .owner = owner});
    });
}

} // namespace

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

void script_signal_set_default_state(unsigned state) { default_state = state; }

const char *script_signal_get_default_state()
{
    for (const state_row &row : script_states)
        if (row.state == default_state)
            return row.name;
    return "state-none";
}

void kvn_script_signal_set_hotkey_active(bool on) { hotkey_active = on; }

bool kvn_script_signal_get_hotkey_active() { return hotkey_active; }
