#pragma once

#include "job/scan_sets.h"

#include <gtk/gtk.h>

#include <functional>

// The scan tool beside the open job: its window, and the regions drawn in it, which stay here while it is
// closed. Of a scan_set it has the regions alone.
class job_scan_tool
{
public:
    // To the front. `set_up` gets a new one before it shows anything.
    void open(const std::function<void(GtkWidget *tool)> &set_up);
    void close();
    GtkWidget *tool() const { return tool_; } // null: it is closed
    GtkWidget *top() const { return top_; }   // its window

    scan_set regions() const;
    void set_regions(const scan_set &regions);
    void keep(const scan_set &regions) { kept_ = regions; } // for when it is opened; one that is open stays

private:
    GtkWidget *top_ = nullptr, *tool_ = nullptr;
    scan_set kept_;
};
