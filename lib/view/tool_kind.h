#pragma once

#include <string_view>

// The kinds of tools that lie over a page. Masks, commands and the tool box know them by these names and
// numbers.

enum tool_kind {
    TOOL_NONE = 0,
    TOOL_MAGNIFIER = 1,
    TOOL_FORMAT = 2,
    TOOL_VSPLIT = 3,
    TOOL_HSPLIT = 4,
    TOOL_ASPLIT = 5,
    TOOL_EXT_VSPLIT = 6,
    TOOL_RECT = 7,
    TOOL_MOVE = 8, // the modes of a view are no tools themselves
    TOOL_CHANGE = 9,
    TOOL_DESTROY = 10,
    TOOL_ENTIRE_IMAGE = 11,
    TOOL_FILL = 12,
    TOOL_FILL_BORDER = 13,
    TOOL_DEGREE_LINE = 14,
    TOOL_RECTIFY = 15,
    TOOL_MSPLIT = 16,
    TOOL_BARCODE = 17,
    TOOL_OCR = 18,
    TOOL_USER_FORMAT = 19,
    TOOL_EMBEDDED = 20,
};

// What a press in the view does, and which tools it permits.
enum tool_select_bits : unsigned {
    SELECT_MAGNIFIER = 0x1,
    SELECT_VSPLIT = 0x4,
    SELECT_HSPLIT = 0x8,
    SELECT_ASPLIT = 0x10,
    SELECT_EXT_VSPLIT = 0x20,
    SELECT_RECT = 0x80,
    SELECT_MOVE = 0x100,   // pans the picture
    SELECT_REMOVE = 0x200, // removes the tool that is clicked
    SELECT_CHANGE = 0x400, // drags its parts
    SELECT_PAN = 0x1000,   // as SELECT_MOVE
    SELECT_ENTIRE_IMAGE = 0x2000,
    SELECT_FILL = 0x4000,
    SELECT_DEGREE_LINE = 0x8000,
    SELECT_FILL_BORDER = 0x10000,
    SELECT_BUSY = 0x20000, // nothing: a page is being loaded
    SELECT_RECTIFY = 0x40000,
    SELECT_MSPLIT = 0x80000,
    SELECT_BARCODE = 0x100000,
    SELECT_OCR = 0x200000,
    SELECT_USER_FORMAT = 0x400000, // permitted: every picture gets one
    SELECT_EMBEDDED = 0x800000,
};

// For which requests a tool has parameters; see tool_gen_parlist.
enum tool_parlist_flag : unsigned {
    TOOL_PARLIST_FLAG_AFTER_SCAN = 0x01,
    TOOL_PARLIST_FLAG_SCRIPT = 0x04,
    TOOL_PARLIST_FLAG_LIST = 0x08,
    TOOL_PARLIST_FLAG_IMAGE = 0x10,
    TOOL_PARLIST_FLAG_USER_FORMAT = 0x20,
    TOOL_PARLIST_CHANGES = // the page's picture
    TOOL_PARLIST_FLAG_SCRIPT | TOOL_PARLIST_FLAG_LIST | TOOL_PARLIST_FLAG_IMAGE,
};

struct tool_kind_info {
    tool_kind kind;
    const char *word;    // in masks
    const char *active;  // in the menus of the tool box: tool_get_active_tool_str
    const char *title;   // above its parameters, in English
    const char *row;     // in the list of tools
    unsigned select;     // the bit that draws one
    unsigned parlist;    // tool_parlist_flag
    bool single;         // a view has one at most
    const char *name;    // what its name is called: "Masking name"; null: it has none
    bool name_is_chosen; // from a list, else typed
    bool undo;           // comes back when it was removed
};

const tool_kind_info *tool_get_kind_info(tool_kind kind);       // null: no tool
const tool_kind_info *tool_kind_by_select(unsigned bit);        // null: no tool is drawn with it
const tool_kind_info *tool_kind_by_word(std::string_view word); // of a mask. Null: unknown
const char *tool_get_active_tool_str(int kind);                 // "none" for all that have no word

// The cursor (dialog/icon.h) and the name of a mode, in English. Null: it shows none.
struct tool_mode_info {
    unsigned select;
    int cursor;
    const char *group, *name;
};
tool_mode_info tool_get_mode_info(unsigned select);
