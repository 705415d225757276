/*
 * Keeps the regions of the scan tool while its window comes and goes. An open tool holds them
 * itself and regions() reads them from it; when it is destroyed they move to kept_, which fills
 * the next tool.
 */
#include "mainwin/job_scan_tool.h"

#include "dialog/widget_class.h"
#include "dialog/window_front.h"
#include "scan-tool/clv_scan_tool.h"
#include "scan-tool/clv_scan_tool_top.h"

void job_scan_tool::open(const std::function<void(GtkWidget *tool)> &set_up)
{
    if (!top_) {
        top_ = clv_scan_tool_top_new();
        gtk_widget_set_name(top_, "ClvKvnTop.ClvScanTool");
        tool_ = clv_scan_tool_top_get_scan_tool_win(top_);
        set_up(tool_);
        set_regions(kept_);
        on_signal(tool_, "destroy", [this] {
            // Has to come before the pointers are cleared: without tool_, regions() would return
            // the older kept_.
            if (tool_)
                kept_ = regions();
            top_ = tool_ = nullptr;
        });
    }
    window_present(top_);
}

void job_scan_tool::close()
{
    if (top_)
        gtk_widget_destroy(top_);
}

scan_set job_scan_tool::regions() const
{
    if (!tool_)
        return kept_;
    scan_set now;
    now.tool_front = clv_scan_tool_get_save_str(tool_, DRX_FRONT);
    now.tool_back = clv_scan_tool_get_save_str(tool_, DRX_BACK);
    now.tool_duplex = clv_scan_tool_get_duplex_view(tool_);
    return now;
}

void job_scan_tool::set_regions(const scan_set &regions)
{
    // Kept even when a tool is open, though its own regions replace them when it closes.
    kept_ = regions;
    if (!tool_)
        return;
    clv_scan_tool_set_duplex_view(tool_, regions.tool_duplex != 0);
    clv_scan_tool_set_save_str(tool_, regions.tool_front.c_str(), DRX_FRONT);
    clv_scan_tool_set_save_str(tool_, regions.tool_back.c_str(), DRX_BACK);
}
