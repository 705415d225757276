#pragma once

#include <string>
#include <vector>

// What a button of the user's own side bar or menu does, as the attributes of its item in a layout script.

struct hotkey_cmd {
    bool is_signal;                // else a statement of a hotkey program, such as "wait"
    std::string command, argument; // the signal and its message
};

// One signal is sent by the button itself; anything else becomes a hotkey program.
std::string hotkey_cmd_list_print(const std::vector<hotkey_cmd> &commands);
