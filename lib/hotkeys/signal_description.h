#pragma once

#include <optional>
#include <string>
#include <vector>

// What the editors know of a signal: the groups of a file such as "kvn.kvn-signals".

enum signal_description_flag : unsigned {
    SIGNAL_FOR_USERS = 0x4, // offered to the user
    SIGNAL_CAN_BE_RECORDED = 0x10,
};

struct signal_description {
    std::string name, icon;
    int app = 0, since_version = 0, default_active = 0, active = 0, default_sensitive = 0, typ = 0;
    unsigned states = 0, flags = 0;
    int key = 0, modifier = 0; // the default hotkey
    std::string button_group, button_text, tooltip_group,
        tooltip_text; // in English, with their translation groups
    // How its message is edited: 0 not at all, 1 in the form `messages`, 2 settings, 3 a scanner, 4 a job
    // template, 5 a parameter box of the four texts below, 6 an embedded function, above 6 as a text.
    int message_editable = 0;
    std::string messages, settings, layout, check, translate;
};

std::optional<std::vector<signal_description>>
signal_descriptions_read(const char *path); // nothing: it cannot be read
// Writes into the file what the editor changes: flags and texts. 0, else a cfg_error, and the file is as it
// was.
int signal_descriptions_write(const std::vector<signal_description> &signals, const char *path);

std::string signal_button_text(const signal_description &signal); // translated; its name if it has none
