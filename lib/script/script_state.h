#pragma once

// What the program is doing decides which signals may be sent (signal_properties::states).

enum script_state : unsigned {
    STATE_NONE = 1,
    STATE_TEST = 2,
    STATE_SCAN_READY = 4,
    STATE_SCAN_ACTIVE = 8,
    STATE_JOB_MODE = 16,
    STATE_VIEWER = 32,
    STATE_HOTKEY = 64,
    STATE_ALL = ~0u,
};
unsigned kvn_script_get_state_mask(const char *name); // "state-scan-ready"; unknown ones give STATE_NONE
void kvn_script_change_state(const void *owner, const char *name);
void kvn_script_change_state_by_id(const void *owner, unsigned state);
unsigned kvn_script_signal_get_current_state();
// While work runs (ACTIVE_WORK) the state is STATE_SCAN_ACTIVE, by itself; else it is this one, from now on.
void script_signal_set_default_state(unsigned state);
unsigned script_signal_get_default_state(); // on the GUI thread; STATE_NONE: no window has said so yet
void script_state_init();                   // the bus does
void kvn_script_signal_set_hotkey_active(bool on);
bool kvn_script_signal_get_hotkey_active();
