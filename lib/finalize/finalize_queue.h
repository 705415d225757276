#pragma once

#include "config/kvn_cfg.h"
#include "finalize/finalize_queue_file.h"
#include "finalize/finalize_removal.h"
#include "platform/dir_watch.h"
#include "platform/file_lock.h"
#include "platform/power.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>

// The queue of finalize: takes requests from the finalize directory, runs one job after the other, and keeps
// what became of each. It works by itself on the GLib main loop of the thread that made it, whether or not a
// window shows it. Of several programs of an account that have a queue, one works; the others wait until that
// has ended. What the account's colleagues have asked for, in a home that they share, is only shown.

// After the last job.
enum power_action { POWER_NONE = 0, POWER_HIBERNATE = 1, POWER_SHUT_DOWN = 2 };

// What can be done with a row.
enum finalize_action : unsigned {
    ACTION_ABORT = 0x1,
    ACTION_REMOVE = 0x2,
    ACTION_CLEAR = 0x4, // the whole list; always
    ACTION_SHOW_LOG = 0x8,
    ACTION_OPEN = 0x10,
    ACTION_START = 0x20,
    ACTION_PAUSE = 0x40,
    ACTION_SAVE_LOG = 0x80,
};
unsigned finalize_get_actions(int status); // of a row with that status

// The user's settings, "finalize.kvn-cfg". Null: they cannot be read, and the defaults hold.
std::shared_ptr<kvn_cfg> finalize_properties();

// What a window wants to know. None may end the queue.
struct finalize_queue_events {
    std::function<void()> changed = [] {}; // the rows
    // For its status line.
    std::function<void(const char *text, bool is_error)> message = [](const char *, bool) {};
    std::function<void()> settled = [] {}; // what the last one said is over
    std::function<void()> failed = [] {};  // a job: somebody should look
    std::function<void(power_action)> power_changed = [](power_action) {};
};

class finalize_queue
{
public:
    explicit finalize_queue(finalize_queue_events events = {});
    ~finalize_queue(); // a running job ends at its next command; the next queue goes on with it
    finalize_queue(const finalize_queue &) = delete;
    finalize_queue &operator=(const finalize_queue &) = delete;

    const std::vector<finalize_row> &rows() const { return shown_; }
    // Else another program does, and the rows are as that one has them.
    bool works() const { return lock_.held(); }
    const finalize_row *find(const std::string &job_id) const; // null: none

    // Takes new requests and starts a job when none runs. Done when a request comes, and every second.
    void update();
    void set_start_auto(bool on) { start_auto_ = on; }
    void read_properties();
    void set_remove_ready(bool on) { remove_ready_ = on; } // jobs that ended well leave the list

    // The user's actions; one that a row's status does not allow says so. Each disarms the power action.
    void start(const std::string &job_id);
    void pause(const std::string &job_id);
    void abort(const std::string &job_id);
    void remove(const std::string &job_id);
    void clear();                                        // all that have ended
    std::string get_log_file(const std::string &job_id); // the last one; empty: none yet
    void save_log_files(const std::string &job_id, const std::string &directory);
    std::vector<std::string> get_destinations(const std::string &job_id); // the directories with its files

    void set_power(power_action action); // tells the user; may refuse
    power_action get_power() const { return power_; }

private:
    struct mailbox; // from the worker's thread to this one

    std::string open();
    void look_on();
    void look_at_others(const std::map<std::string, finalize_status> &jobs);
    void show();
    void add(const std::string &job_id, finalize_status status);
    void take_new();
    void start_next();
    void start_worker(finalize_row &row);
    void apply_reports();
    void apply(const finalize_report &report);
    void end(finalize_row &row, const finalize_report &report);
    void run_power_action();
    void forget(const finalize_row &row);
    void disarm();
    finalize_row *row_of(const std::string &job_id);
    void erase(const std::string &job_id);
    void list_changed(); // ranks, file and window
    void tell(const char *text, bool is_error = true) const;

    const finalize_queue_events events_;
    std::vector<finalize_row> rows_, others_, shown_;    // ours, those of colleagues, and both
    std::map<std::string, finalize_status> others_jobs_; // as they were when others_ was read
    file_lock lock_;
    finalize_removal removal_;
    std::string last_failed_;         // the job whose error was told last
    std::set<std::string> asked_for_; // jobs to start although the queue does not go on by itself
    std::set<std::string> away_;      // whose disk had gone while they ran
    std::string waits_for_;           // as it was told
    bool start_auto_, remove_ready_ = false;
    power_action power_ = POWER_NONE;
    std::optional<power_needed> needs_power_; // while jobs run
    bool is_power_due_ = false,               // the last job has ended
        waits_for_others_ = false;            // and it was told
    const std::shared_ptr<mailbox> mailbox_;
    std::unique_ptr<finalize_thread> worker_;
    dir_watch requests_;
    unsigned timer_ = 0;
};
