/*
 * Keeps the list of finalize jobs, lets one worker at a time carry them out, and switches the
 * computer off after the last if the user wants it. A timer and the watch for new requests both
 * lead to update(), which needs the lock to work on the list; without it the queue only shows what
 * others do. A job's state lies in its marker file as well as in its row, and the two are changed
 * together. The worker's reports pass through a mailbox to the queue's own thread, where the last
 * one ends the job and starts the next.
 */
#include "finalize/finalize_queue.h"

#include "commands/signal_hook.h"
#include "commands/user_talk.h"
#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "finalize/finalize_account.h"
#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_hidden.h"
#include "finalize/finalize_job_request.h"
#include "finalize/finalize_marker.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/disk_trouble.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/gui_call.h"
#include "platform/power.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <glib.h>
#include <mutex>
#include <utility>

namespace
{

// The order counts, as real_status takes the first marker that it finds: a job with both a job and
// an error marker waits. Running and aborted have no entry, because a running job keeps its job
// marker and an aborted one has none.
constexpr struct {
    finalize_marker marker;
    finalize_status status;
} STATES[] = {
    {MARKER_JOB, FINALIZE_STATUS_WAIT},        {MARKER_PAUSE, FINALIZE_STATUS_PAUSE},
    {MARKER_DELETED, FINALIZE_STATUS_DELETED}, {MARKER_DELETED2, FINALIZE_STATUS_FINALIZED_DELETED},
    {MARKER_ERROR, FINALIZE_STATUS_ERROR},     {MARKER_MODIFIED, FINALIZE_STATUS_MODIFIED},
    {MARKER_READY, FINALIZE_STATUS_READY},
};

// MARKERS stands for "no marker", which end() takes as the sign to remove what is there.
finalize_marker marker_of(int status)
{
    const auto found = std::ranges::find(STATES, status, [](auto &state) { return int{state.status}; });
    return found == std::end(STATES) ? MARKERS : found->marker;
}

// What the job's marker says; a job without one has been aborted, or its end is known from the list.
finalize_status real_status(const finalize_row &row)
{
    for (auto &state : STATES)
        if (clv_exists(finalize_marker_file(row.job_id, state.marker).c_str()))
            return state.status;
    return row.has_ended() ? row.status : FINALIZE_STATUS_ABORTED;
}

// Leaves room in a line for what is said of the job.
std::string short_name(const std::string &job_name)
{
    constexpr long LONGEST = 32; // characters
    const std::string name = clv_str_valid(job_name);
    // The ellipsis needs a place, too: 33 characters become 31 and the ellipsis, while 32 stay
    // whole. The GLib functions need valid UTF-8, hence the step before.
    const char *const end = g_utf8_strlen(name.c_str(), -1) > LONGEST
                                ? g_utf8_offset_to_pointer(name.c_str(), LONGEST - 1)
                                : nullptr;
    return end ? std::string(name.c_str(), end) + "…" : name;
}

std::string lock_file() { return finalize_queue_lock(g_get_user_name()); }

std::string log_file(const finalize_row &row, const char *name)
{
    // The logs of a deleted job are looked for under its id in the temporary directory, those of
    // others beside their pages.
    return gen_path(
        {row.is_deleted() ? gen_path({KVN_ENV.path_drx_tmp, row.job_id}) : row.capture_path, "log", name});
}

} // namespace

// The actions are bits in one mask. A running job offers neither removal nor its log, so it has to
// be stopped first. get_destinations asks for ACTION_OPEN here, too, before it reads a request.
unsigned finalize_get_actions(int status)
{
    switch (status) {
    case FINALIZE_STATUS_WAIT:
        return ACTION_CLEAR | ACTION_ABORT | ACTION_REMOVE | ACTION_SHOW_LOG | ACTION_START | ACTION_SAVE_LOG;
    case FINALIZE_STATUS_RUNNING: return ACTION_CLEAR | ACTION_ABORT | ACTION_PAUSE;
    case FINALIZE_STATUS_READY:
    case FINALIZE_STATUS_MODIFIED:
    case FINALIZE_STATUS_FINALIZED_DELETED:
        return ACTION_CLEAR | ACTION_REMOVE | ACTION_SHOW_LOG | ACTION_OPEN | ACTION_SAVE_LOG;
    case FINALIZE_STATUS_ERROR:
    case FINALIZE_STATUS_ABORTED:
    case FINALIZE_STATUS_DELETED: return ACTION_CLEAR | ACTION_REMOVE | ACTION_SHOW_LOG | ACTION_SAVE_LOG;
    case FINALIZE_STATUS_PAUSE: // it has begun: it is aborted first
        return ACTION_CLEAR | ACTION_ABORT | ACTION_SHOW_LOG | ACTION_START | ACTION_SAVE_LOG;
    default: return ACTION_CLEAR;
    }
}

std::shared_ptr<kvn_cfg> finalize_properties()
{
    constexpr char NAME[] = "finalize.kvn-cfg";
    // To kvn-finalize it is the program's settings, which are written once more at its end.
    if (KVN_ENV.cfg && kvn_cfg_get_file(*KVN_ENV.cfg) == NAME)
        return KVN_ENV.cfg;
    auto properties = kvn_cfg_new(gen_path({KVN_ENV.path_user_cfg, NAME}).c_str(), LOCK_MODE_NONE);
    // Null if the file could not be read; read_properties then leaves the value from global_prop
    // in force.
    return properties->read_error ? nullptr : properties;
}

// A job makes thousands of reports a second, and each costs the window more than the worker its page. What is
// left out is shown with the next update.
constexpr std::chrono::milliseconds PROGRESS_STEP{100};

// Shared by the queue and the worker's report function, so that it outlives whichever goes first.
// The mutex guards the reports and the time; the pointer needs none.
struct finalize_queue::mailbox {
    std::mutex mutex;
    std::vector<finalize_report> reports;
    std::chrono::steady_clock::time_point due = {}; // of the next progress to be told
    finalize_queue *queue = nullptr;                // used on its own thread only
};

finalize_queue::finalize_queue(finalize_queue_events events)
    : events_(std::move(events)),
      start_auto_(global_prop.start_finalize_auto),
      mailbox_(std::make_shared<mailbox>()),
      requests_(KVN_ENV.path_drx_finalize, ".finalize-new", [this] { update(); })
{
    mailbox_->queue = this;
    read_properties();
    // Finds what no request tells of: markers that others have changed, a lock that has become
    // free, a disk that is back.
    timer_ = g_timeout_add(
        1000,
        [](void *queue) -> gboolean {
            static_cast<finalize_queue *>(queue)->update();
            return G_SOURCE_CONTINUE;
        },
        this);
    update();
}

finalize_queue::~finalize_queue()
{
    g_source_remove(timer_);
    // The last report, applied below, leads through end() to start_next and run_power_action.
    // Otherwise closing the program could start the next job automatically, or switch the computer
    // off.
    start_auto_ = false;
    power_ = POWER_NONE;
    if (worker_) {
        worker_->stop(FINALIZE_THREAD_DESTROY);
        worker_->wait();
        apply_reports(); // it may just have finished
    }
    // Calls that are still posted hold the mailbox and find null here, so they do nothing.
    mailbox_->queue = nullptr;
}

// ---- the list ----

// Empty, or for the user: why this queue does not work now.
std::string finalize_queue::open()
{
    // The list is read only when the lock is newly taken; later calls end here.
    if (lock_.held())
        return {};
    switch (lock_.take(lock_file())) {
    case file_lock::LOCKED: break;
    case file_lock::HELD_BY_ANOTHER:
        return lang_get_string("finalize", "INFO: Another program finalizes the jobs.");
    default: {
        // The text of errno is fetched first, since disk_trouble may change errno.
        const std::string reason = strerror(errno), trouble = disk_trouble(KVN_ENV.path_drx_finalize);
        return trouble.empty()
                   ? lang_get_string("finalize", "ERROR: open finalize job list.") + (' ' + reason)
                   : trouble;
    }
    }
    removal_.start();
    // Rows that look_on gathered are dropped. The list is read anew now that the lock is ours.
    rows_.clear();
    if (finalize_queue_read(rows_) != 0)
        tell(lang_get_string("finalize", "ERROR: open finalize job list."));
    // The markers count for more than the list: a job that was running when its program broke off
    // still has its job marker, and waits again.
    for (finalize_row &row : rows_)
        row.status = real_status(row);
    std::erase_if(rows_, [](const finalize_row &row) { // a colleague may have asked for it since
        return !row.has_ended() && !finalize_is_ours(finalize_request_file(row.job_id));
    });
    // Takes in jobs that have a marker but are not in the list. A job with two markers gets one
    // row, by the first of them.
    for (auto &state : STATES)
        for (const std::string &job_id : finalize_marker_jobs(state.marker))
            if (!row_of(job_id) && finalize_is_ours(finalize_marker_file(job_id, state.marker)))
                add(job_id, state.status);
    list_changed();
    return {};
}

// Whoever gave a job away sees what has become of it, also where another program works.
void finalize_queue::look_on()
{
    std::vector<finalize_row> now;
    // If the list cannot be read now, the rows last seen stay on view.
    if (finalize_queue_read(now) != 0)
        return;
    // The list is written when jobs come, go or end, not with each step of progress, so a job
    // under way has to be looked at itself.
    for (finalize_row &row : now)
        if (!row.has_ended())
            finalize_row_look(row);
    rows_ = std::move(now);
    look_at_others(finalize_get_all_status());
}

void finalize_queue::look_at_others(const std::map<std::string, finalize_status> &jobs)
{
    std::map<std::string, finalize_status> now;
    for (const auto &job : jobs)
        if (job.second == FINALIZE_STATUS_RUNNING || job.second == FINALIZE_STATUS_PAUSE)
            now.insert(job);
    // A paused row stays a candidate: if finalize_rows_of_others returns it, it is taken out of
    // rows_ below.
    for (const finalize_row &row : rows_)
        if (!row.has_ended() && row.status != FINALIZE_STATUS_PAUSE) // which a colleague may ask for anew
            now.erase(row.job_id);
    // The status is part of the comparison, so a job that goes from running to paused is read
    // again as well.
    if (others_jobs_ != now) { // to read each of them every second would take a network disk too long
        others_ = finalize_rows_of_others(now);
        for (const finalize_row &row : others_) // it may have been ours
            erase(row.job_id);
        others_jobs_ = std::move(now);
    }
    finalize_rows_follow(others_);
    show();
}

void finalize_queue::show()
{
    std::vector<finalize_row> now = rows_;
    now.insert(now.end(), others_.begin(), others_.end());
    // The event is sent only if the visible list differs from the last one, so this may be called
    // every second or after each report at little cost.
    if (std::exchange(shown_, now) != now)
        events_.changed();
}

// Searches what is shown, jobs of others included, while row_of knows only rows_. Use row_of for
// whatever changes a job. The pointer holds until the next show().
const finalize_row *finalize_queue::find(const std::string &job_id) const
{
    const auto found = std::ranges::find(shown_, job_id, &finalize_row::job_id);
    return found == shown_.end() ? nullptr : &*found;
}

finalize_row *finalize_queue::row_of(const std::string &job_id)
{
    const auto found = std::ranges::find(rows_, job_id, &finalize_row::job_id);
    return found == rows_.end() ? nullptr : &*found;
}

// The id must not be a row's own string, as rows are moved while they are still being compared
// with it.
void finalize_queue::erase(const std::string &job_id)
{
    std::erase_if(rows_, [&](const finalize_row &row) { return row.job_id == job_id; });
}

void finalize_queue::add(const std::string &job_id, finalize_status status)
{
    finalize_row row;
    row.job_id = job_id;
    row.status = status;
    // The marker for this status must already be in place, because the request is read from it.
    const int error = finalize_row_read(finalize_marker_file(job_id, marker_of(status)), row);
    // An unreadable job that has ended is still listed. One that has not is turned into an error,
    // so that start_next does not try it.
    if (error && !row.has_ended()) {
        tell(lang_get_string("finalize", "ERROR: open finalize job."));
        finalize_marker_change(job_id, marker_of(status), MARKER_ERROR);
        row.status = FINALIZE_STATUS_ERROR;
    }
    row.progress = row.has_ended() && row.status != FINALIZE_STATUS_ERROR ? 100 : 0;
    row.rank = static_cast<int>(rows_.size()) + 1; // behind all others
    rows_.push_back(std::move(row));
}

// To be called after rows_ or a status has changed: it numbers the rows, writes the list and shows
// it. Ended jobs get rank 0, the others 1, 2, 3 without gaps. With ranks 0, 1, 2 in the list, a
// new job comes with 4 and leaves with 3.
void finalize_queue::list_changed()
{
    std::vector<finalize_row *> order;
    for (finalize_row &row : rows_)
        if (row.has_ended())
            row.rank = 0;
        else
            order.push_back(&row);
    // Stable, so that jobs of equal rank keep their order in rows_.
    std::ranges::stable_sort(order, {}, &finalize_row::rank);
    int rank = 0;
    for (finalize_row *row : order)
        row->rank = ++rank;
    if (const int error = finalize_queue_write(rows_))
        tell((std::string(lang_get_string("finalize", "ERROR: open finalize job list.")) + " " +
              strerror(error))
                 .c_str());
    show();
}

void finalize_queue::tell(const char *text, bool is_error) const
{
    LogPrint(LOG_TIME, "finalize_queue: %s\n", text);
    events_.message(text, is_error);
}

// ---- requests and the worker ----

void finalize_queue::update()
{
    // Comes first because the report of an end clears worker_, on which the test of the lock and
    // start_next depend.
    apply_reports();
    if (lock_.held() && !worker_ &&
        !clv_exists(lock_file().c_str())) // its disk has gone, and the lock with it
        lock_.release();
    if (const std::string why = open(); !why.empty()) {
        // Told once for each reason, not every second.
        if (std::exchange(waits_for_, why) != why) // or the empty list would look as if nothing were to do
            tell(why.c_str(), false);
        return look_on();
    }
    if (!std::exchange(waits_for_, "").empty())
        events_.settled();
    const std::map<std::string, finalize_status> jobs = finalize_get_all_status();
    bool is_changed = false;
    // Only the change to modified, and from there back to ready, is taken over from the markers.
    // The other steps of a listed job are made by this queue, which updates the row itself.
    for (finalize_row &row : rows_)
        if (const auto now = jobs.find(row.job_id);
            now != jobs.end() && now->second != row.status &&
            (now->second == FINALIZE_STATUS_MODIFIED ||
             (now->second == FINALIZE_STATUS_READY && row.status == FINALIZE_STATUS_MODIFIED))) {
            row.status = now->second;
            is_changed = true;
        }
    if (is_changed)
        list_changed();
    // New jobs come before start_next so that they can start in the same round. The power action
    // comes last, because a job that starts makes it no longer due.
    take_new();
    look_at_others(jobs);
    start_next();
    run_power_action();
}

void finalize_queue::take_new()
{
    bool is_changed = false;
    for (const std::string &job_id : finalize_marker_jobs(MARKER_NEW)) {
        if (!finalize_is_ours(finalize_marker_file(job_id, MARKER_NEW)))
            continue;
        // The job still waits or runs. The new marker stays, and the request is looked at again
        // with the next update.
        if (clv_exists(finalize_marker_file(job_id, MARKER_JOB).c_str())) {
            tell(lang_get_string("finalize", "INFO: finalize job exist."), false);
            continue;
        }
        // Must precede add(), which reads the request from the job marker.
        if (finalize_marker_change(job_id, MARKER_NEW, MARKER_JOB) != 0) {
            tell(lang_get_string("finalize", "ERROR: create finalize job."));
            continue;
        }
        // The row of an earlier run of the same job gives way to the new one.
        erase(job_id);
        add(job_id, FINALIZE_STATUS_WAIT);
        is_changed = true;
    }
    if (is_changed)
        list_changed();
}

void finalize_queue::start_next()
{
    if (worker_)
        return;
    finalize_row *next = nullptr;
    // The lowest rank wins. Without the automatic start, only jobs that the user has asked for are
    // considered. One whose disk had gone is passed over until its directory is there again, or it
    // would fail with each update.
    for (finalize_row &row : rows_)
        if (row.status == FINALIZE_STATUS_WAIT && (start_auto_ || asked_for_.contains(row.job_id)) &&
            (!next || row.rank < next->rank) &&
            !(away_.contains(row.job_id) && !clv_is_dir(row.capture_path.c_str())))
            next = &row;
    if (next)
        start_worker(*next);
}

void finalize_queue::start_worker(finalize_row &row)
{
    asked_for_.erase(row.job_id);
    // Runs on the worker's thread, so it touches only the mailbox and leaves the queue to the
    // posted call.
    auto report = [box = mailbox_](const finalize_report &each) {
        std::lock_guard lock(box->mutex);
        // Of the reports on the way, only the last counts.
        if (!box->reports.empty() && box->reports.back().status == FINALIZE_STATUS_NONE)
            box->reports.back() = each;
        else
            box->reports.push_back(each);
        const auto now = std::chrono::steady_clock::now();
        // Progress at 0, 40, 90 and 120 ms is posted at 0 and 120. The final report does not wait.
        if (each.status == FINALIZE_STATUS_NONE && now < box->due)
            return;
        box->due = now + PROGRESS_STEP;
        gui_post([box] {
            if (box->queue)
                box->queue->apply_reports();
        });
    };
    worker_ = std::make_unique<finalize_thread>(row.job_id, std::move(report));
    // The row still waits, so with the automatic start the next update tries again.
    if (!worker_->start()) {
        worker_ = nullptr;
        return tell(finalize_err_str(FINALIZE_ERR_THREAD));
    }
    // One object spans all jobs that follow each other; end() gives it up only if no next job has
    // started.
    if (!needs_power_)
        needs_power_.emplace();
    is_power_due_ = false;
    row.status = FINALIZE_STATUS_RUNNING;
    row.errors = row.progress = 0;
    show();
}

void finalize_queue::apply_reports()
{
    std::vector<finalize_report> reports;
    {
        // Taken out under the lock but applied without it: end() waits for the worker, which might
        // itself be waiting for this mutex to leave a report.
        std::lock_guard lock(mailbox_->mutex);
        reports.swap(mailbox_->reports);
    }
    for (const finalize_report &report : reports)
        apply(report);
}

void finalize_queue::apply(const finalize_report &report)
{
    finalize_row *row = worker_ ? row_of(worker_->job_id()) : nullptr;
    if (!row)
        return;
    row->phase = report.phase;
    row->errors = report.progress.errors;
    row->position = report.progress.position;
    row->total = report.progress.images;
    // Position 3 of 8 gives 300 / 8 = 37. Other phases show 0, as does a total of 0, by which
    // nothing may be divided.
    row->progress = report.phase == PHASE_EXECUTE && row->total > 0
                        ? std::clamp(row->position * 100 / row->total, 0, 100)
                        : 0;
    if (report.status != FINALIZE_STATUS_NONE)
        end(*row, report);
    else
        show();
}

void finalize_queue::end(finalize_row &row, const finalize_report &report)
{
    // start_next does nothing while worker_ is set, so it has to be cleared before.
    worker_ = nullptr; // waits for its last steps
    // A copy, because erase() further down removes the row; after that, neither the row nor its
    // strings may be used.
    const std::string job_id = row.job_id;
    const bool has_failed = report.status == FINALIZE_STATUS_ERROR;
    // A failure may only mean that a disk has gone, so the queue's directory and the job's are
    // looked for before it counts as one.
    for (const std::string &directory : {KVN_ENV.path_drx_finalize, row.capture_path}) {
        if (!has_failed || clv_is_dir(directory.c_str()))
            continue;
        finalize_job_request asked;
        finalize_request_read(finalize_marker_file(job_id, MARKER_JOB), job_id, asked);
        // If the job file is missing while its directory is there, the disk is not to blame. The
        // job is given up and goes on below as an ordinary failure.
        if (!clv_exists(asked.job_file.c_str()) &&
            clv_is_dir(clv_split_path_file(asked.job_file).directory.c_str())) {
            finalize_give_up(job_id, row.capture_path); // somebody has deleted it
            break;
        }
        // A disk that has gone comes back: then the job goes on where it was.
        row.status = FINALIZE_STATUS_WAIT;
        // The job marker stays, and start_next lets the job rest until its directory is back.
        // Leaving here also means that this end does not make the power action due.
        away_.insert(job_id);
        tell(disk_trouble(directory).c_str());
        show();
        return;
    }
    const finalize_marker marker = marker_of(report.status);
    row.status = report.status;
    // An aborted job loses its marker, one that waits again keeps it, and any other gets the
    // marker of its new status.
    if (marker == MARKERS)
        finalize_marker_remove(job_id);
    else if (marker != MARKER_JOB)
        finalize_marker_change(job_id, MARKER_JOB, marker);
    // Read under the new marker, since the job marker has been changed by now.
    finalize_job_request request;
    if (marker != MARKERS &&
        finalize_request_read(finalize_marker_file(job_id, marker), job_id, request) == 0)
        row.image_path = request.image_path;

    if (has_failed) {
        const std::string name = row.job_name.empty() ? job_id : short_name(row.job_name);
        const std::string reason = report.reason.empty() ? "" : ". " + report.reason;
        tell((name + ": " + finalize_err_str(report.error) + reason).c_str());
        last_failed_ = job_id;
    } else if (row.has_ended() && last_failed_ == job_id) {
        events_.settled();
        last_failed_.clear();
    }
    if (!has_failed && row.has_ended())
        row.progress = report.status == FINALIZE_STATUS_ABORTED ? 0 : 100;
    // Only the row goes; the ready marker stays on the disk.
    if (report.status == FINALIZE_STATUS_READY && remove_ready_)
        erase(job_id);
    list_changed();
    // Follows list_changed, so that whoever hears of it finds the failed job in the list.
    if (has_failed)
        events_.failed();
    start_next();
    if (worker_)
        return;
    needs_power_.reset();
    // A job that goes back to waiting was not finished, so the computer must not be switched off
    // for it.
    is_power_due_ = report.status != FINALIZE_STATUS_WAIT;
    run_power_action();
}

void finalize_queue::read_properties()
{
    if (const auto properties = finalize_properties())
        start_auto_ = kvn_cfg_id_get_int(properties->root, "FinalizeProperties.FinalizeAutoStart", 1) &&
                      global_prop.start_finalize_auto;
}

// ---- the user's actions ----

void finalize_queue::start(const std::string &job_id)
{
    // Comes before row_of, as in the other actions: the list may change while disarm() shows its
    // message, and a pointer taken earlier might no longer hold.
    disarm();
    finalize_row *row = row_of(job_id);
    if (!row || !lock_.held())
        return;
    if (row->status == FINALIZE_STATUS_PAUSE &&
        finalize_marker_change(job_id, MARKER_PAUSE, MARKER_JOB) == 0) {
        row->status = FINALIZE_STATUS_WAIT;
        // A paused job that is resumed goes behind all that wait, but starts at once if no worker
        // is busy.
        row->rank = static_cast<int>(rows_.size()) + 1;
        list_changed();
    }
    if (row->status != FINALIZE_STATUS_WAIT)
        return;
    if (worker_) {
        // start_next takes it in the order of ranks, even if jobs do not start automatically.
        asked_for_.insert(job_id);
        tell(lang_get_string("finalize", "INFO: The job starts when those before it have ended."), false);
    } else {
        start_worker(*row);
    }
}

void finalize_queue::pause(const std::string &job_id)
{
    disarm();
    // Only asks the worker. Marker and row change in end(), when its report arrives.
    if (worker_ && worker_->job_id() == job_id)
        worker_->stop(FINALIZE_THREAD_PAUSE);
}

void finalize_queue::abort(const std::string &job_id)
{
    disarm();
    finalize_row *row = row_of(job_id);
    if (!row || row->has_ended() || !lock_.held())
        return;
    // The running job is ended by its worker and then by end(). Only for one that waits or is
    // paused is this done here.
    if (worker_ && worker_->job_id() == job_id)
        return worker_->stop(FINALIZE_THREAD_STOP);
    finalize_marker_remove(job_id);
    finalize_give_up(job_id, row->capture_path);
    row->status = FINALIZE_STATUS_ABORTED;
    row->progress = 0;
    list_changed();
}

// Leaves the row to the caller, because clear() goes through rows_ while it calls this. Only jobs
// that have not been completed are given up.
void finalize_queue::forget(const finalize_row &row)
{
    finalize_marker_remove(row.job_id);
    if (row.status & (FINALIZE_STATUS_WAIT | FINALIZE_STATUS_PAUSE | FINALIZE_STATUS_ERROR))
        finalize_give_up(row.job_id, row.capture_path);
    removal_.remove(row.job_id);
}

void finalize_queue::remove(const std::string &job_id)
{
    disarm();
    const finalize_row *row = row_of(job_id);
    if (!row || !lock_.held())
        return;
    if (worker_ && worker_->job_id() == job_id)
        return tell(lang_get_string("finalize",
                                    "ERROR: Can't remove finalize job.\nPlease abort finalize job before."));
    forget(*row);
    // The caller may have passed the row's own string, which would change during the removal,
    // hence the copy.
    erase(std::string(job_id));
    list_changed();
}

void finalize_queue::clear()
{
    disarm();
    if (!lock_.held())
        return;
    // Jobs that still wait, run or pause stay, as do those of others, which are not in rows_.
    for (const finalize_row &row : rows_)
        if (row.has_ended())
            forget(row);
    std::erase_if(rows_, [](const finalize_row &row) { return row.has_ended(); });
    list_changed();
}

std::string finalize_queue::get_log_file(const std::string &job_id)
{
    disarm();
    const finalize_row *row = find(job_id);
    if (!row || !row->has_ended())
        return {};
    // What failed while the job was created is in create.log. For a deleted job exec.log is taken,
    // whatever its phase.
    std::string file =
        log_file(*row, row->phase == PHASE_CREATE && !row->is_deleted() ? "create.log" : "exec.log");
    return clv_exists(file.c_str()) ? file : "";
}

void finalize_queue::save_log_files(const std::string &job_id, const std::string &directory)
{
    disarm();
    const finalize_row *found = find(job_id);
    if (!found)
        return;
    const finalize_row row = *found; // the list may change while the user reads a message
    constexpr const char *NAMES[] = {"create.log", "exec.log"};
    // If one of the two names is taken, both get the job's id, so that the pair stays together:
    // "17-create.log" and "17-exec.log" for job 17.
    const bool has_others = std::ranges::any_of(NAMES, [&](const char *name) {
        return clv_exists(gen_path({directory, name}).c_str());
    });
    for (const char *name : NAMES) {
        const std::string from = log_file(row, name);
        const std::string to = gen_path({directory, has_others ? job_id + "-" + name : name});
        if (clv_copy_file(from.c_str(), to.c_str()) != 0)
            user_message(clv_strdup_printf(lang_get_string_fmt("finalize", " Error copy >%s< to >%s<\n"),
                                           from.c_str(), to.c_str())
                             .c_str());
    }
}

std::vector<std::string> finalize_queue::get_destinations(const std::string &job_id)
{
    disarm();
    finalize_job_request request;
    const finalize_row *row = find(job_id);
    // The request is read only for jobs with something to open; for others the list stays empty
    // and the user is told.
    if (row && finalize_get_actions(row->status) & ACTION_OPEN)
        finalize_request_read(finalize_marker_file(job_id, marker_of(row->status)), job_id, request);
    if (request.dst_paths.empty())
        tell(lang_get_string("finalize", "ERROR: Nothing found."));
    return request.dst_paths;
}

// ---- after the last job ----

void finalize_queue::set_power(power_action action)
{
    power_ = POWER_NONE; // a job that ends now must not switch off before the user has read this
    if (action == POWER_SHUT_DOWN)
        user_message(lang_get_string("finalize", "Shutdown after finalize.\nPlease close all applications.\n"
                                                 "Otherwise data will be lost."));
    power_ = action;
    if (action == POWER_HIBERNATE && !clv_can_hibernate()) {
        power_ = POWER_NONE;
        user_message(lang_get_string("finalize", "Please activate Hibernation."));
    }
    // Sent after a refusal as well, so that what shows the choice goes back to none.
    events_.power_changed(power_);
}

void finalize_queue::disarm()
{
    if (power_ == POWER_NONE)
        return;
    const char *text = power_ == POWER_HIBERNATE
                           ? lang_get_string("finalize", "Hibernation after finalize was deactivated.\n")
                           : lang_get_string("finalize", "Shutdown after finalize was deactivated.\n");
    // Switched off before the message, or a job that ends while the user reads it could still shut
    // the computer down. The text had to be chosen earlier, while power_ was known.
    set_power(POWER_NONE);
    user_message(text);
}

void finalize_queue::run_power_action()
{
    if (power_ == POWER_NONE || !is_power_due_)
        return;
    // The action stays due meanwhile, and each update() asks again. The notice appears only once.
    if (power_needed::by_another()) {
        if (!std::exchange(waits_for_others_, true))
            tell(lang_get_string("finalize", "INFO: The computer stays on until the jobs of its other users "
                                             "have ended, too."),
                 false);
        return;
    }
    // Cleared before the attempt, so that a refusal is not repeated every second. The choice
    // itself stays, and the end of the next last job tries again.
    is_power_due_ = waits_for_others_ = false;
    const power_action action = power_;
    const std::string refusal = action == POWER_HIBERNATE ? clv_hibernate() : clv_shutdown();
    LogPrint(LOG_TIME, "finalize_queue: power action %d: %s\n", action, refusal.c_str());
    if (!refusal.empty())
        return tell(refusal.c_str());
    set_power(POWER_NONE);
    // Only for a shutdown: after hibernation the programs go on where they were.
    if (action == POWER_SHUT_DOWN)
        signal_hook_send("signal-kvn-exit", "quick", SIGNAL_FROM_PROGRAM | SIGNAL_NO_WAIT);
}
