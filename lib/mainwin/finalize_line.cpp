/*
 * Tells the state of the finalize jobs in one line of text and refreshes it every half second.
 * Jobs enter the list from marker files at construction, and later through finalize_line_follow.
 * show() updates their status, drops those that have none, and picks one job to tell about. Ended
 * jobs leave when the queue is presented, when other work goes on, or, if they are ready, when a
 * new job is followed.
 */
#include "mainwin/finalize_line.h"

#include "dialog/clv_status_line.h"
#include "finalize/finalize_account.h"
#include "finalize/finalize_marker.h"
#include "foundation/lang.h"
#include "script/signal_command.h"
#include "windows/finalize_window.h"

#include <algorithm>

namespace
{

struct finalize_line {
    explicit finalize_line(GtkWidget *its_self);
    void follow(const finalize_job_request &request);
    void show();
    void forget(const std::function<bool(const finalize_row &)> &is_old);

    GtkWidget *const self, *const line = clv_status_line_new();
    std::vector<finalize_row> jobs; // in the order in which they were given away
    guint timer = 0;
};

finalize_line::finalize_line(GtkWidget *its_self) : self(its_self)
{
    gtk_widget_set_size_request(line, std::max(gdk_screen_width() / 4, 300), -1);
    gtk_container_add(GTK_CONTAINER(self), line);
    gtk_widget_show(line);
    // The click just sends the signal, and the handler below clears the list, so presenting the
    // queue by the same signal from elsewhere clears it too. The value behind the comma marks the
    // event as handled.
    on_event(self, "button-release-event",
             [](GdkEvent *) { return kvn_script_signal_send("signal-finalize-present"), true; });
    kvn_script_signal_follow(self,
                             {{"signal-finalize-present", [this] { forget(&finalize_row::has_ended); }}});
    // A job found under two markers is listed once, since follow() drops the earlier entry of the
    // same id. Nothing is drawn here: the first tick of the timer does that.
    for (const finalize_marker marker : {MARKER_JOB, MARKER_NEW, MARKER_PAUSE}) // from the last session
        for (const std::string &id : finalize_marker_jobs(marker))
            if (finalize_job_request request;
                finalize_request_read(finalize_marker_file(id, marker), id, request) == 0 &&
                finalize_is_ours(finalize_marker_file(id, marker)))
                follow(request);
    timer = g_timeout_add(
        500, [](gpointer widget) -> gboolean { return members<finalize_line>(widget).show(), TRUE; }, self);
    // The timer holds the bare widget, so it must end with it; otherwise the next tick would reach
    // into freed memory.
    on_signal(self, "destroy", [this] { g_source_remove(timer); });
}

void finalize_line::follow(const finalize_job_request &request)
{
    // A job given again moves to the end with a fresh row. Finished ones make way for the new job,
    // while failed ones stay.
    std::erase_if(jobs, [&request](const finalize_row &job) {
        return job.job_id == request.job_id || job.status == FINALIZE_STATUS_READY;
    });
    finalize_row job;
    job.job_id = request.job_id;
    job.job_name = request.job_name;
    job.capture_path = request.capture_path;
    jobs.push_back(job);
}

void finalize_line::forget(const std::function<bool(const finalize_row &)> &is_old)
{
    std::erase_if(jobs, is_old);
    show();
}

void finalize_line::show()
{
    for (finalize_row &job : jobs)
        finalize_look(job);
    std::erase_if(jobs, [](const finalize_row &job) { return job.status == FINALIZE_STATUS_NONE; });
    // The timer goes on while the line is hidden, so it comes back with the next job.
    gtk_widget_set_visible(self, !jobs.empty());
    if (jobs.empty())
        return;
    // A failure goes before work in progress: of READY, RUNNING and ERROR the last is told, and
    // without it RUNNING.
    auto job = std::ranges::find(jobs, FINALIZE_STATUS_ERROR, &finalize_row::status);
    const bool has_failed = job != jobs.end();
    if (!has_failed)
        job = std::ranges::find(jobs, false, &finalize_row::has_ended);
    // Everything has ended, so the latest job is told. The list is not empty here, so there is one
    // before the end.
    if (job == jobs.end())
        --job;
    std::string text = job->status == FINALIZE_STATUS_READY
                           ? lang_get_string("finalize", "Finalized")
                           : lang_get_string("finalize", "Finalize") + std::string(": ") +
                                 finalize_get_status_str(job->status);
    if (job->status == FINALIZE_STATUS_RUNNING)
        text += ' ' + std::to_string(job->progress) + " %";
    text += "  ·  " + (job->job_name.empty() ? job->job_id : job->job_name);
    clv_status_line_set_text(line, has_failed ? LINE_ERROR : LINE_DEFAULT, text.c_str());
    gtk_widget_set_tooltip_text(self, text.c_str()); // the line may be too short for it
}

} // namespace

GtkWidget *finalize_line_new()
{
    // Static, because GTK accepts a type name once in a process.
    static const GType type = widget_class<finalize_line>("ClvFinalizeLine", GTK_TYPE_EVENT_BOX);
    return widget_new(type);
}

void finalize_line_follow(GtkWidget *line, const finalize_job_request &request)
{
    members<finalize_line>(line).follow(request);
    members<finalize_line>(line).show();
}

void finalize_line_go_on(GtkWidget *line)
{
    members<finalize_line>(line).forget(
        [](const finalize_row &job) { return job.has_ended() && job.status != FINALIZE_STATUS_ERROR; });
}
