#pragma once

#include "dialog/widget_class.h"
#include "parameters/drx_par.h"

#include <memory>

// The row of buttons above the scan tool.

enum clv_tool_ctrl_flags : unsigned {
    TOOL_CTRL_SINGLE = 0x1,
    TOOL_CTRL_STOP = 0x2,
    TOOL_CTRL_SAVE = 0x4,
    TOOL_CTRL_RESCAN = 0x8,
    TOOL_CTRL_MOVE_IMAGE = 0x10,
    TOOL_CTRL_CHANGE = 0x20,
    TOOL_CTRL_DELETE = 0x40,
    TOOL_CTRL_DELETE_ALL = 0x80,
    TOOL_CTRL_VSPLIT = 0x200,
    TOOL_CTRL_HSPLIT = 0x400,
    TOOL_CTRL_ASPLIT = 0x800, // these two only where the program offers them
    TOOL_CTRL_MSPLIT = 0x800000,
    TOOL_CTRL_EXT_VSPLIT = 0x1000,
    TOOL_CTRL_RECTANGLE = 0x4000,
    TOOL_CTRL_ABOUT = 0x8000,
    TOOL_CTRL_HELP = 0x10000,
    TOOL_CTRL_EXIT = 0x20000,
    TOOL_CTRL_SHOW_KVN = 0x40000,
    TOOL_CTRL_HOTKEY = 0x80000,
};

GType clv_tool_ctrl_get_type();
GtkWidget *clv_tool_ctrl_new(unsigned flags);
void clv_tool_ctrl_set_flags(GtkWidget *bar, bool on, unsigned bits);
void clv_tool_ctrl_set_drx_par(GtkWidget *bar, std::shared_ptr<drx_par> par); // null: none
void clv_tool_ctrl_set_scan_active(GtkWidget *bar, bool on); // its setting is for the next scan then
