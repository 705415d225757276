#pragma once

#include "hotkeys/midi_message.h"
#include "script/hotkey_cmd_list.h"

#include <optional>
#include <string>
#include <vector>

// A side bar or menu that the user has put together: pages, the buttons on each, and what each button does.
// The editors change this tree; the hotkey database, the layout scripts and the files are made of it.

struct hotkey_element { // what pages and buttons share
    enum { NORMAL = 0, WIDGET = 2 };
    int typ = NORMAL; // WIDGET: `widget_str`, a piece of a layout script, stands there instead
    std::string language_group, language_text; // its name, as a text to be translated
    std::string remote_id;                     // by which keys, MIDI devices and other programs press it
    std::string widget_name, widget_str;
    std::string states; // in which a menu entry can be chosen; empty: in all

    int key_value = 0; // as GDK numbers keys; 0: none
    unsigned key_state = 0;
    std::string key_label; // as the user reads it: "Ctrl+F5"
    midi_message midi;
};

struct hotkey_button : hotkey_element {
    std::vector<hotkey_cmd> commands;
};
struct hotkey_page : hotkey_element {
    std::vector<hotkey_button> buttons;
    int focus = -1; // the button chosen last; -1: none
};
struct hotkey_src {
    std::vector<hotkey_page> pages;
    int focus = -1; // the page chosen last
};

// A file that is not there gives an empty tree. Nothing: it cannot be read, and must not be written over.
std::optional<hotkey_src> clv_hotkey_list_load(const char *path);
int clv_hotkey_list_save(const hotkey_src &src, const char *path); // a replace_result
