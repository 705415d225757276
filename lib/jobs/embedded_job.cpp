/*
 * Gives scripts on any thread access to one registered job window: its variables and its status
 * line. Each call hands a lambda to gui_call, which looks up the window on the GUI thread just
 * before the work; results come back through captured locals.
 */
#include "jobs/embedded_job.h"

#include "foundation/log.h"
#include "jobs/clv_job.h"
#include "jobs/clv_job_usr_var.h"
#include "platform/gui_call.h"

#include <atomic>

namespace
{

std::atomic<GtkWidget *> job; // written on the GUI thread

template <class Work>
void with_job(const char *caller, const std::stop_token &stop, Work work)
{
    gui_call(
        [&] {
            if (GtkWidget *const window = job)
                work(window);
            else
                LogPrint(LOG_TIME, "%s: ERROR: no job window is open\n", caller);
        },
        stop);
}

} // namespace

void embedded_job_init(GtkWidget *window)
{
    // The first window stays registered; a second one opened meanwhile does not take over.
    if (!job)
        job = window;
}

void embedded_job_deinit(GtkWidget *window)
{
    // Closing a window that was not registered must leave the first one in place.
    if (job == window)
        job = nullptr;
}

int JobSetJobIndexStr(const std::string &name, const std::string &value, const std::stop_token &stop)
{
    // Without a window the work is not entered, so this stays the answer.
    int result = 1;
    with_job(__func__, stop, [&](GtkWidget *window) {
        result = clv_job_usr_var_set_val(clv_job_get_usr_var(window), name.c_str(), value.c_str());
    });
    return result;
}

std::optional<std::string> GetJobIndexStr(const std::string &name, const std::stop_token &stop)
{
    std::optional<std::string> value;
    with_job(__func__, stop, [&](GtkWidget *window) {
        value = clv_job_usr_var_get_val(clv_job_get_usr_var(window), name.c_str());
    });
    return value;
}

int SetJobMsg(int type, const std::string &text, const std::stop_token &stop)
{
    int result = 1;
    with_job(__func__, stop, [&](GtkWidget *window) {
        clv_dialog_set_status_line(window, type, text.c_str());
        result = 0;
    });
    return result;
}

bool IfJobWidgetOpen() { return job != nullptr; }
