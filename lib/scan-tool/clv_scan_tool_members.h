#pragma once

#include "config/working_folder.h"
#include "dialog/clv_status.h"
#include "scan-tool/clv_scan_tool.h"
#include "settings/par_binding.h"
#include "view/tool.h"

struct signal_command;

// The inside of the scan tool, for its own files:
//
//     clv_scan_tool.cpp           the window, its settings, its regions and its scans
//     clv_scan_tool_commands.cpp  what buttons, keys and other programs ask of it

struct clv_scan_tool : status_teller {
    explicit clv_scan_tool(GtkWidget *its_self);
    ~clv_scan_tool();
    void build();
    void destroy();
    void set_top(GtkWindow *window);
    void set_title();

    // ---- the settings ----
    void hold(const std::shared_ptr<drx_par> &par);
    void hold_splitting(bool on);
    void settings_changed();
    bool scans_both() const;
    bool shows_both() const { return is_duplex && duplex_view; }
    void show_sides();
    void set_duplex_view(bool on);

    // ---- the views ----
    void set_active(GtkWidget *view);
    void show_names();
    void show_page_size();
    void select_tool(unsigned tool);          // what a press does, in both views
    void switch_tool(unsigned tool, bool on); // one that is there at once, or not
    std::optional<sheet_scan> find_scan(const std::string &next) const;
    tool_parlist regions(int side, const sheet_scan &scan) const;

    // ---- scans ----
    void follow_engine();
    int scan(bool of_regions);
    const char *why_outdated() const; // for the user; null: what is on show is the scanner's last sheet
    void show_activity();             // nothing can be set while a scan runs

    // ---- commands ----
    std::vector<signal_command> commands();
    int save();
    void edit_hotkeys(const char *message);
    void show_hotkeys();

    GtkWidget *const self;
    GtkWindow *top = nullptr;
    GtkAccelGroup *const keys = gtk_accel_group_new();
    GtkWidget *ctrl, *settings, *front, *back, *active, *hotkey_row, *hotkey_box = nullptr;
    GtkWidget *page_size;                  // of the active view
    std::unique_ptr<hotkey_table> hotkeys; // with a window
    std::string hotkey_file, host, proxy;
    std::function<int()> save_into_job; // null: there is no main window

    par_binding binding{[this] { settings_changed(); }};
    bool is_duplex = false, duplex_view = false;

    const working_folder files{"scan-tool"}; // of what is only looked at
    std::unique_ptr<drx_scan_engine> engine;
    std::atomic<bool> scans_regions = false; // itself, into files
    std::atomic<bool> has_picture = false;   // from the scanner, for the views
    std::string asked, shown;                // the settings of its last scan, and of the document on show
    unsigned shown_sheet = 0;                // that document: drx_scan_newest
    unsigned shown_scans = 0;                // that run, of activity_kind
    std::string taken;                       // what the job has got of the scan that has just ended
};
