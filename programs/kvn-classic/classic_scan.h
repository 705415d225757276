#pragma once

#include "classic_job.h"

#include "platform/file_lock.h"
#include "scan/scan_message.h"

#include <gtk/gtk.h>

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <optional>

// Scans pages into the job that is open, and shows them as they come. Numbers, pages and widgets belong to
// the GUI thread; the scan engine, which works on its own, asks there.
//
// A page gets its number when its scan begins, or, where the scanner waits for its start button, when it has
// been scanned. Its files come into the job once they are whole: until then a rescan leaves the old page.
class classic_scan
{
public:
    struct shown_in {
        GtkWidget *disp, *settings, *status;
    };
    classic_scan(classic_job &job, const shown_in &window);
    ~classic_scan(); // ends a run
    classic_scan(const classic_scan &) = delete;
    classic_scan &operator=(const classic_scan &) = delete;

    enum scan_kind {
        SINGLE,
        BATCH, // until it is stopped
    };
    // `again`: the next page takes the place of that one. False: a scan is in progress. One that is just
    // ending goes first.
    bool start(scan_kind kind, int again = -1);
    void stop(); // a page whose image has not wholly come does not
    bool is_running() const { return is_running_; }
    bool end(std::chrono::milliseconds patience); // false: the scanner does not let go of the connection
    // Pages and their numbers may be changed now.
    bool may_change() const { return !is_running_ || is_ending_ || (waits_ && page_.number < 0); }
    // While one lives, the user is asked about a page: no new one gets a number.
    std::shared_ptr<void> question();

    bool is_remote = false;             // the scanner is worked at its own panel, and keeps its settings
    bool fetches_only = false;          // takes what the scanner has scanned last
    std::function<void()> stop_pressed; // on the scanner, which ended the run

private:
    struct request {
        scan_kind kind;
        int again;
    };

    // ---- on the engine's thread: each is a callback of the engine, and gives it its answer ----
    int send_settings();
    int scan_begins();
    int page_begins();
    int preview_came();
    int image_came();
    int step_begins();
    int failed(const drx_scan_callback &tell_user);
    int ended();
    void tell_user(const scan_message &message);
    bool on_gui(const std::function<void()> &work); // false: the run was stopped

    void tell(unsigned code, uint32_t flags = 0); // from any thread

    // ---- on the GUI thread ----
    bool make_folders();
    std::string take_prefix();
    void run(const request &wanted);
    bool take_page();
    void drop_page();
    void give_up(); // nothing more comes of this run
    void finish();

    classic_job &job_;
    const shown_in widgets_;
    bool is_running_ = false;
    bool is_ending_ = false; // nothing more comes of the run
    bool stop_was_pressed_ = false;
    std::atomic<bool> waits_ = false; // the scanner, for its start button
    request request_ = {};
    std::optional<request> next_;            // when this one has ended
    scan_files page_;                        // that is being made; -1: none is
    int again_ = -1;                         // the page that the next one replaces
    bool replaces_ = false;                  // page_ does
    int pages_made_ = 0;                     // since the program's start
    std::atomic<bool> misses_sheet_ = false; // the last one did not come whole, and none has come since
    std::weak_ptr<void> question_;
    file_lock names_; // of this run's files

    std::unique_ptr<drx_scan_engine> engine_; // the last member: its callbacks use the others
};
