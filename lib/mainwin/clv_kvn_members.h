#pragma once

#include "commands/activity.h"
#include "commands/awaited.h"
#include "dialog/clv_status.h"
#include "img-window/clv_img_mng.h"
#include "imgmng/scan_to_job.h"
#include "job/scan_sets.h"
#include "mainwin/clv_kvn.h"
#include "mainwin/job_hotkeys.h"
#include "mainwin/job_quick_scan.h"
#include "mainwin/job_scan_tool.h"
#include "mainwin/scan_texts.h"
#include "mainwin/taken_settings.h"
#include "mainwin/user_view.h"
#include "scan/scan_request.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

struct script_signal_call;
struct signal_command;

// The inside of the main window, for its own files:
//
//     clv_kvn.cpp           the widget, its title and its end
//     clv_kvn_job.cpp       a job is opened and closed
//     clv_kvn_jobs.cpp      jobs are made, chosen, changed and deleted
//     clv_kvn_finalize.cpp  the open job is handed over to finalize
//     clv_kvn_scanner.cpp   the scanner and its settings
//     clv_kvn_scan.cpp      scans
//     clv_kvn_hotkeys.cpp   the job's keys
//     clv_kvn_quick.cpp     quick scan
//     clv_kvn_commands.cpp  everything else that the menu has
//
// Its parts know nothing of it: user_view, job_hotkeys, job_scan_tool, job_quick_scan and scan_progress.

struct scan_delays { // in seconds
    int image = 0, batch = 0, batch_start = 0;
};

struct kvn_job {
    std::string file, id, name, capture;
    std::string files; // where its own files lie
    scan_delays delays;
    bool opens_scan_tool = false;
};

// A scan as it was asked for.
struct scan_order {
    static constexpr int UNCOUNTED = 10000;
    bool is_batch = false;
    int mode = 0; // img_mng_put_mode; 0: that of the image manager
    bool fills_place_holders = false;
    int place_holders = PLACE_HOLDERS_NONE;
    int count = UNCOUNTED;        // of a batch
    bool with_tool = true;        // the regions of the scan tool, if it is open
    bool is_of_last_scan = false; // the scanner sends it again: for the scan tool, which has shown it
};

struct finalize_order; // clv_kvn_finalize.cpp

struct clv_kvn : status_teller {
    explicit clv_kvn(GtkWidget *its_self);
    void destroy();

    // ---- the window ----
    void build();
    void set_window(GtkWindow *window);
    void set_title();
    bool exit(unsigned own = 0); // the kinds of activity that ask for it
    void load_user_view();
    void tell_ready() const;
    void say(const char *icon, const char *text) const; // in a box above the window
    int run_dialog(GtkWidget *dialog) const;            // above the window, which waits; then it is gone

    // ---- the job ----
    int open_job(const std::string &file, clv_kvn_mode its_mode); // in place of the one before
    bool read_job(const std::string &file);
    // The open job is closed when its work is done, and nothing is lost by it. False: it stays open, and the
    // user knows why.
    bool leave();
    bool may_leave(); // asks the same, and leaves it open
    void end_job();   // the same at once, when nobody can be asked any more: what runs is stopped
    void close_job();
    void write_statistics(const kvn_job &closed) const;
    void show_mode();

    // ---- jobs ----
    int return_to(const std::string &file); // which was left for a dialog
    int open_last(const std::string &file);
    int return_from_browser(const std::string &file);
    int select_job(unsigned policy);
    int run_job_window(std::string file, int page);
    int create_job(const std::string &template_id, bool direct);
    int save_as_template();
    int delete_job(bool with_browser);
    int finalize(const finalize_order &row, bool chooses_next);
    int end_finalize(const finalize_order &row, const std::string &file, int result, bool chooses_next);
    void choose_next_job();

    // ---- the scanner ----
    void set_up_scanner(bool connect);
    void load_settings(drx_par &par);
    scan_set current_set() const;
    void save_settings();
    int restore_settings(const std::string &settings);
    void use_settings_files(GtkWidget *bar); // its buttons save and load the scan tool's regions, too
    int select_scanner(const script_signal_call &call);
    int shut_scanner_down(const script_signal_call &call);
    int reset_scanner();
    int tell_answer(const std::string &why_not, const char *done) const; // of the scanner
    void hear_scanner(bool on);                                          // whose own button scans, too
    void push_scanner();
    int pop_scanner(const script_signal_call &call);
    int do_internal(const std::string &command, const script_signal_call &call); // of scripts and others

    // ---- scans ----
    void follow_engine();
    int scan(const scan_order &order);
    scan_request request_of(const scan_order &order, const img_place &where);
    const char *why_no_scan() const; // null: there is a job to scan into, and a scanner
    void tell_next() const;          // of a scan that will not do the usual thing
    void scan_begins();
    void scan_ended(const scan_to_job_result &result);
    void show_activity(); // the settings of the scan that runs stay as they are
    void tell_end(GtkWidget *where, scan_to_job_end end) const;
    std::string refusal_of_page() const;
    int keep_settings(const script_signal_call &call, bool saves);
    void set_rescan(bool on);
    void set_pause(int on);
    void stop_all();

    // ---- the scan tool ----
    int open_scan_tool();
    void show_scan_tool_scanner();

    // ---- hotkeys ----
    void load_hotkeys();            // of the open job
    bool may_leave_hotkeys() const; // asks when some of the job's are not saved
    int edit_hotkeys(const char *message);

    // ---- quick scan ----
    int open_quick_scan();
    void quick_scan_closed(); // by its user
    int take_quick_scan();    // its pages go into the job

    // ---- everything else ----
    int log_in(const script_signal_call &call, bool for_one_action);
    int choose_view();
    void change_properties();

    std::vector<signal_command> window_commands(), job_commands(), finalize_commands(), scanner_commands(),
        scan_commands(), hotkey_commands(), other_commands();

    GtkWidget *const self;
    GtkWindow *top = nullptr; // null: none, or gone
    GtkWidget *control_bars, *settings, *img_mng, *hotkey_row, *finalized;
    user_view view;
    std::unique_ptr<job_hotkeys> hotkeys; // with a window
    job_scan_tool scan_tool;
    job_quick_scan quick_scan;
    bool hotkey_runs = false;

    std::optional<kvn_job> job; // nothing: none is open
    clv_kvn_mode mode = KVN_MODE_NONE;
    bool is_connecting = false; // to the scanner, which may need the user
    std::string scanner_id, host;
    std::vector<std::pair<std::string, clv_kvn_mode>> scanner_stack; // to come back to
    scan_set saved;                                                  // as the job's file has it
    taken_settings taken_over{[this] { tell_next(); }};

    std::unique_ptr<drx_scan_engine> engine;
    awaited<int> pause = 0;
    bool is_stopped = false;                 // the user has ended the scan that runs
    scan_request prepared;                   // by scripts, for the next scan: its lists of settings
    scan_progress progress;                  // for the status line
    std::shared_ptr<img_store> scanned_into; // while a scan runs
    gint64 broke_off_at = 0;  // when a scan has ended without its last sheet; 0: none is missing
    std::string broke_off_in; // this job, which its user may close and open again before he scans it
    bool is_rescan = false;
    scan_delays delays;     // of the next one, in place of the job's
    int finalize_flags = 0; // of the next one
};

inline clv_kvn &kvn_of(GtkWidget *widget) { return members<clv_kvn>(widget); }
