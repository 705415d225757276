#pragma once

#include "config/working_folder.h"
#include "control-bars/ctrl_bar.h"
#include "dialog/clv_status.h"
#include "hotkeys/hotkey_table.h"
#include "parameters/drx_par.h"
#include "platform/worker.h"
#include "quickscan/clv_quick_scan.h"
#include "quickscan/pad_save.h"
#include "scan/drx_scan.h"

#include <mutex>

struct script_signal_call;
struct signal_command;

// The inside of the quick-scan window, for its own files:
//
//     clv_quick_scan.cpp           the widget, its bars and its end
//     clv_quick_scan_scanner.cpp   the scanner, its settings and the session
//     clv_quick_scan_scan.cpp      scans
//     clv_quick_scan_pages.cpp     the views, and how pages are saved
//     clv_quick_scan_commands.cpp  what its menu and others can ask for

struct clv_quick_scan : status_teller {
    explicit clv_quick_scan(GtkWidget *its_self);
    ~clv_quick_scan();
    void destroy();

    // ---- the window ----
    void build(GtkWindow *window, bool standalone);
    bool exit(bool asks);
    void tell_ready() const; // or how many pages wait to be saved
    std::string text_of_waiting() const;
    bool ask(const std::string &question) const;
    bool may_lose_pages() const; // asks when there are some that are not saved

    // ---- the scanner ----
    void set_scanner(const kvn_scanner_cfg &its);
    void set_up();
    void show_scanner(std::shared_ptr<drx_par> par); // null: none
    void load_hotkeys();
    void show_hotkeys(); // as buttons
    void edit_hotkeys(const char *message);
    bool read_session();
    void save_session();
    void choose_session();
    void scanner_changed();
    int setup_scanner(const script_signal_call &call);
    std::shared_ptr<drx_par> par() const;

    // ---- scans ----
    void follow_engine();
    void give_to_disk(const pad_list_entry &page);
    int scan(bool is_batch);
    void show_activity();
    void scan_ended(const std::vector<pad_save_file> &saved, bool is_broken_off);
    void stop();
    void set_rescan(bool on);

    // ---- pages ----
    void follow_settings();
    void build_views(int new_columns, int new_rows);
    void arrange_views();
    void show_pages();
    void clear_view(size_t view);
    void show_page(size_t view, size_t page);
    void show_numbers(); // of the pages that scans have brought last
    void set_focus(int view);
    void take_left();             // pages of programs that were killed
    void drop_pages(size_t most); // the first ones: in good hands, or nobody wants them
    void leave_pages();           // the others, at the end, for the next window
    int save_images();
    void save_all();
    bool choose_names(); // false: the user does not want to save now
    void have_saved(const std::vector<pad_save_file> &files);
    bool save_one();
    void hand_over(const std::function<void()> &work); // of pages, while the windows wait
    void keep_pages();                                 // saves without a question, at the end of the session
    void save_left();                                  // what an automatic saving would have done
    bool may_save(const std::vector<pad_save_file> &files) const;
    void tell_failures(const std::vector<pad_save_file> &files) const;
    int view_outside();

    std::vector<signal_command> scan_commands(), other_commands();

    GtkWidget *const self;
    GtkWindow *top = nullptr;
    bool is_standalone = true;
    GtkAccelGroup *const keys = gtk_accel_group_new();
    GtkWidget *scan_ctrl, *settings, *view_frame, *hotkey_row;
    std::unique_ptr<ctrl_bar> page_ctrl;
    GtkWidget *hotkey_box = nullptr, *hotkey_dialog = nullptr; // null: not open
    std::unique_ptr<hotkey_table> hotkeys;
    std::string keys_file, own_keys_file; // in use; given by the program

    kvn_scanner_cfg scanner;
    std::string capture_path, session_directory; // no capture path: pages arrive in its own folder
    std::optional<working_folder> folder;        // with what the disk knows of them; from the first scan on
    std::vector<working_folder> left;            // of programs that were killed, while their pages are here
    std::vector<std::string> fresh;              // files that may not be on the disk yet
    unsigned disk_timer = 0;                     // 0: there are none
    worker disk;
    pad_session session;

    std::unique_ptr<drx_scan_engine> engine;
    bool shows_scan = false; // one runs, and the window shows it
    bool is_saving = false;  // the user is being asked about the pages
    bool is_rescan = false, named_by_time = false;

    pad_list pages;
    std::mutex handing_over;        // held while some of them are on their way into good hands
    std::vector<GtkWidget *> views; // stay as they are while a scan runs
    int columns = 0, rows = 0, least_columns = 1, least_rows = 1;
    bool is_reverse = false; // the grid
    int focus = -1;          // the view that the user works in; -1: none yet
};

inline clv_quick_scan &quick_scan_of(GtkWidget *widget) { return members<clv_quick_scan>(widget); }
