#pragma once

#include <string>
#include <string_view>
#include <vector>

// The command of a hotkey, such as "ctrl scan single; move pos1;", as the statements of a hotkey program.
// Statements that it does not know are left out, and logged.
std::vector<std::string> convert_hotkey_to_signal(std::string_view command);
std::string convert_hotkey_gen_str(std::string_view command); // the same as one text

// Every command that stands for signals, as a text: for lists, and for trying them all.
std::vector<std::string> convert_hotkey_all_commands();

// The statements of a command one by one, each with its ";". One inside a text ends none.
std::vector<std::string> hotkey_split_cmds(std::string_view command);
