#pragma once

#include <string>

// The tool bars and menus around a page, as layout scripts. Their entries send "signal-view-set-tool" and
// follow what the view knows of the page: whether there is one, and whether it has been changed.
// clv_view_set_kvn_script takes them under the same numbers.
enum view_script {
    VIEW_SCRIPT_LEFT = 0,     // item "view-tool-left"
    VIEW_SCRIPT_TOP = 1,      // item "view-tool-top"
    VIEW_SCRIPT_MENU = 2,     // item "view-tool-menu", opened on the page
    VIEW_SCRIPT_TOOL_BOX = 3, // item "view-tool-box-menu", opened on the list of tools
};

// For the pages of a job.
std::string view_script_text(view_script script);
// The menu or the tool box menu of the scan tool, whose views all work with the same tool.
std::string view_script_scan_tool(view_script script);
// The bar above a page that is only looked at.
std::string view_script_common();
