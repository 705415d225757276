#pragma once

#include "hotkeys/hotkey_file.h"

#include <string>
#include <string_view>
#include <vector>

// The command of a hotkey, such as "ctrl scan single; move pos1;", as the statements of a hotkey program.
// Statements that it does not know are left out, and logged. The same words scan, zoom and save in the window
// whose hotkeys they are: `app` is a hotkey_app.
std::vector<std::string> convert_hotkey_to_signal(std::string_view command, int app = HOTKEY_APP_NONE);
std::string convert_hotkey_gen_str(std::string_view command, int app = HOTKEY_APP_NONE); // as one text

// Every command that stands for signals, as a text: for lists, and for trying them all.
std::vector<std::string> convert_hotkey_all_commands();

// The statements of a command one by one, each with its ";". One inside a text ends none.
std::vector<std::string> hotkey_split_cmds(std::string_view command);
