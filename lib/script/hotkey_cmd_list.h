#pragma once

#include <string>
#include <vector>

// The commands of a key or a button, which its owner has put together.

enum hotkey_cmd_typ { // the numbers stand in files
    CMD_OTHER = 0,    // any other words, such as "wait"
    CMD_SIGNAL = 1,
    CMD_PAUSE = 2,
    CMD_REPEAT = 3,
    CMD_UNTIL = 4,
    CMD_TRY = 5,
    CMD_CATCH = 6,
    CMD_CATCH_BREAK = 7,
    CMD_INTERUPTABLE = 8,
};

struct hotkey_cmd {
    int typ;
    std::string command,
        argument; // the signal and its message; else the statement's word and what follows it
    std::string msg_translated = {}; // the message as the user reads it
};

// Every statement of every hotkey program is written by this, such as `signal "signal-x" "a=1";`.
std::string hotkey_cmd_print(const hotkey_cmd &command);

// What a button of the user's own side bar or menu does, as the attributes of its item in a layout script.
// One signal is sent by the button itself; anything else becomes a hotkey program.
std::string hotkey_cmd_list_print(const std::vector<hotkey_cmd> &commands);
