#pragma once

#include "hotkeys/hotkey_table.h"
#include "scan/scan_request.h"

// The scan tool: a preview of the document on the scanner, and on it the tools with which the operator draws
// what he wants of it. These regions are what the next scans bring: into the open job, where a main window
// has opened the tool, else as files into the directory for temporary ones. They stay for the next document.
//
// It works with the settings of the main window's scanner (SLOT_MAIN). While it is open they don't split
// pages: the regions do.

GType clv_scan_tool_get_type();
GtkWidget *clv_scan_tool_new(GtkWindow *top); // of which it writes the title

void clv_scan_tool_set_host(GtkWidget *tool, const char *host, const char *proxy); // both may be empty
void clv_scan_tool_set_hotkey_file(GtkWidget *tool, const std::string &file);
// Scans the regions into the open job: what "Save image to KVN" does.
void clv_scan_tool_set_save_func(GtkWidget *tool, std::function<int()> save);
GtkWidget *clv_scan_tool_get_settings(GtkWidget *tool); // the ClvSettings in it
bool clv_scan_tool_exit(GtkWidget *tool);               // asks whether to close its window. False: it stays

// ---- for the scans of the main window ----

bool clv_scan_tool_if_image_present(GtkWidget *tool); // of each side on show
// Why its regions cannot be scanned now, for the user; empty: they can.
std::string clv_scan_tool_get_refusal(GtkWidget *tool);
// As they lie in a scan with the request's settings.
void clv_scan_tool_add_regions(GtkWidget *tool, scan_request &request);
int clv_scan_tool_tell(GtkWidget *tool, const char *text); // in a box above its window
// How many pages the scan that ends now has brought into the job: the tool tells it, since its window may
// hide the main one, where they appear.
void clv_scan_tool_set_taken(GtkWidget *tool, size_t pages, int all_pages);

// ---- the regions, as masks hold them ----

std::string clv_scan_tool_get_save_str(GtkWidget *tool, int side); // drx_side
void clv_scan_tool_set_save_str(GtkWidget *tool, const char *mask, int side);
// Both sides are on show, each with regions of its own. Else those of the front are mirrored for the back.
void clv_scan_tool_set_duplex_view(GtkWidget *tool, bool on);
bool clv_scan_tool_get_duplex_view(GtkWidget *tool);
