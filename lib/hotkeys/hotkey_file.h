#pragma once

#include "hotkeys/signal_hotkey.h"

#include <optional>
#include <string>
#include <vector>

// The hotkeys of one window, as each job brings them along: "kvn-hotkeys", "tool-hotkeys" and "pad-hotkeys".

enum hotkey_app {
    HOTKEY_APP_NONE = 0,
    HOTKEY_APP_KVN = 1,
    HOTKEY_APP_SCANTOOL = 2,
    HOTKEY_APP_QUICKSCAN = 3
};

struct hotkey_key {
    unsigned key_value = 0, state = 0; // as in hotkey_keys.h
    std::string command = {};          // "ctrl scan single;": see hotkey_translate.h
    std::string button_text = {}, remote_id = {};
    signal_hotkey_ptr program = {}; // the command, compiled when it is first used
};
struct hotkey_file {
    int app = HOTKEY_APP_NONE;
    std::vector<hotkey_key> keys; // the first of two with the same key counts
};

std::optional<hotkey_file> hotkey_read_file(const char *path);    // nothing: it cannot be read
int hotkey_write_file(const hotkey_file &file, const char *path); // a replace_result

// "kvn-hotkey-Ctrl+F5": how other programs press a key that has no id of its own.
std::string hotkey_gen_remote_ctrl_id(int app, unsigned state, unsigned key_value);
