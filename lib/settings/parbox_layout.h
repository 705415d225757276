#pragma once

#include <string>
#include <vector>

// A parameter box is arranged by a short text:
//
//     notebook
//     page "Scan"  setting dpi  setting colormode  separator  setting duplex
//     page_other lang_get("parbox", "Other")
//
// Settings come in the order of the text, the others after them. Words that nobody knows are passed over.

enum parbox_command : int {
    PARBOX_CMD_SETTING = 20000, // its name
    PARBOX_CMD_SEPARATOR,
    PARBOX_CMD_NOTEBOOK,   // the pages that follow go there
    PARBOX_CMD_PAGE,       // its title; the settings that follow go there
    PARBOX_CMD_PAGE_OTHER, // a page for all settings that are not placed
    PARBOX_CMD_PAGE_ALL,   // a page for all settings
    PARBOX_CMD_LABEL_SIZE, // widths of the columns
    PARBOX_CMD_SETTINGS_SIZE,
    PARBOX_CMD_FIXED_SIZE,
    PARBOX_CMD_FRAME,             // of old layouts: nothing
    PARBOX_CMD_ALL_SETTINGS,      // also those that the tool bars show
    PARBOX_CMD_DISPLAY_ONLY_LIST, // none that the program does not place
    PARBOX_CMD_LANG_GET,          // a title that is translated
    PARBOX_CMD_HALT,              // the rest does not count
    PARBOX_CMD_DEBUG,             // 1: each statement is said on standard output from here on; 0: no longer
    PARBOX_CMD_NOP,
};

struct parbox_statement {
    int command;
    std::string text = {}; // the name or title
    int number = 0;
};

// Null: no program. A statement without the argument that it needs is said on standard output and left out.
std::vector<parbox_statement> parbox_parse_layout(const char *text);
