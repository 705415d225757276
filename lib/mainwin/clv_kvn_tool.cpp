/*
 * Opens, fills and closes the window of the scan tool and hands its regions over as a scan_set.
 * While the window is open the regions live in it, otherwise in the member tool; set_tool writes
 * to both, and tool_set reads whichever counts.
 */
#include "mainwin/clv_kvn_members.h"

#include "foundation/clv_path.h"
#include "scan-tool/clv_scan_tool.h"
#include "scan-tool/clv_scan_tool_top.h"

// The scan tool, whose regions the scans bring while it is open.

int clv_kvn::open_scan_tool()
{
    if (const char *const why = why_no_scan())
        return tell_info(why), 1;
    // An open tool is only brought to the front and keeps its regions.
    if (!tool_top) {
        tool_top = clv_scan_tool_top_new();
        gtk_widget_set_name(tool_top, "ClvKvnTop.ClvScanTool");
        scan_tool = clv_scan_tool_top_get_scan_tool_win(tool_top);
        clv_scan_tool_set_hotkey_file(scan_tool, gen_path({job->files, "tool-hotkeys"}));
        clv_scan_tool_set_save_func(scan_tool, [this] { return scan({.is_of_last_scan = true}); });
        show_scan_tool_scanner();
        use_settings_files(clv_scan_tool_get_settings(scan_tool));
        set_tool(tool);
        on_signal(scan_tool, "destroy", [this] {
            if (scan_tool)
                tool = tool_set();
            tool_top = scan_tool = nullptr;
        });
    }
    gtk_window_present(GTK_WINDOW(tool_top));
    return 0;
}

void clv_kvn::close_scan_tool()
{
    // The "destroy" handler keeps the regions and clears both pointers.
    if (tool_top)
        gtk_widget_destroy(tool_top);
}

void clv_kvn::show_scan_tool_scanner()
{
    const drx_host &scanner = drx_get_host(*engine->drx);
    if (scan_tool)
        clv_scan_tool_set_host(scan_tool, scanner.address.c_str(), scanner.proxy.c_str());
}

// The regions as they are now.
scan_set clv_kvn::tool_set() const
{
    if (!scan_tool)
        return tool;
    scan_set now;
    now.tool_front = clv_scan_tool_get_save_str(scan_tool, DRX_FRONT);
    now.tool_back = clv_scan_tool_get_save_str(scan_tool, DRX_BACK);
    now.tool_duplex = clv_scan_tool_get_duplex_view(scan_tool);
    return now;
}

void clv_kvn::set_tool(const scan_set &set)
{
    // Kept even without a window, so that open_scan_tool can show them later.
    tool = set;
    if (!scan_tool)
        return;
    clv_scan_tool_set_duplex_view(scan_tool, set.tool_duplex != 0);
    clv_scan_tool_set_save_str(scan_tool, set.tool_front.c_str(), DRX_FRONT);
    clv_scan_tool_set_save_str(scan_tool, set.tool_back.c_str(), DRX_BACK);
}
