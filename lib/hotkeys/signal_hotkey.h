#pragma once

#include "foundation/clv_lex.h"
#include "foundation/name_table.h"
#include "script/hotkey_cmd_list.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

// A hotkey program: signals that are sent one after the other, loops, pauses, and what to do when the user
// stops it.
//
//     repeat
//         signal "signal-kvn-single-scan";
//         pause "Turn the page";
//     until 10;
//     catch;                                  a stop goes on behind the next one
//     signal "signal-img-mng-save";
//
// It is compiled once and never changes: the thread that runs it, the steps that wait for the GUI thread and
// the key that it belongs to share it.

struct signal_hotkey_cmd {
    enum code { NOP, SIGNAL, PAUSE, REPEAT, UNTIL, TRY, CATCH, CATCH_BREAK, INTERUPTABLE, EXIT };
    code cmd;
    bool user = true; // else added by the compiler
    int value = 0;    // UNTIL: the rounds; TRY: where its CATCH is; INTERUPTABLE: 1 for "on"
    int jump = 0;     // UNTIL: where its REPEAT is
    std::string text = {}, argument = {}; // the signal and its message; else the word and what follows it
};

constexpr int HOTKEY_ENDLESS = 1'000'000; // as many rounds end only with a stop

struct signal_hotkey {
    std::string name;
    std::vector<signal_hotkey_cmd> cmds;
};
using signal_hotkey_ptr = std::shared_ptr<const signal_hotkey>;

// What is no statement is logged and left out. Null: it cannot run, since an "until" has no "repeat".
signal_hotkey_ptr signal_hotkey_parse_str(const char *name, std::string_view text);

hotkey_cmd signal_hotkey_get_cmd(const signal_hotkey_cmd &step); // the statement it was
// The statements of its text again, without what the compiler has added.
std::vector<hotkey_cmd> signal_hotkey_get_cmds(const signal_hotkey &program);

// How deep each command stands in loops and protected blocks. A surplus end of a block stands outside.
std::vector<int> signal_hotkey_get_levels(const std::vector<hotkey_cmd> &cmds);
// The commands as the text of a program, a line for each.
std::string signal_hotkey_gen_str(const std::vector<hotkey_cmd> &cmds);

// The words and texts of programs and of hotkey commands. In a text, only \" and \\ are escapes: paths keep
// their backslashes.
std::unique_ptr<clv_lex> hotkey_lex_new(std::span<const name_id> keywords, std::string_view text);
