#pragma once

#include <string>

// What keeps the program from doing what the user asks for now, in the user's language. Empty: nothing does.
// `scan_active`: the scan engine of the asking window runs.
enum misc_check_flags : unsigned {
    MISC_HOTKEY_MAY_RUN = 0x1, // the request comes from a hotkey program
    MISC_LUA_MAY_RUN = 0x2,    // or from a Lua script
};
std::string misc_check_scan_hotkey_active(bool scan_active, unsigned flags);
