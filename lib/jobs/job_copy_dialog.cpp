#include "jobs/job_copy_dialog.h"

#include "dialog/clv_ask.h"
#include "dialog/icon.h"
#include "dialog/progress_dialog.h"
#include "foundation/lang.h"
#include "job/job_exchange.h"

namespace
{

bool run(GtkWidget *parent, const char *title, const std::function<std::string(const job_copy &copy)> &work)
{
    std::string error;
    bool is_stopped = false;
    progress_dialog_run(parent, title, [&](const std::stop_token &stop, const auto &progress) {
        error = work({.stop = stop, .progress = progress});
        is_stopped = stop.stop_requested();
    });
    if (!error.empty())
        clv_status_msg(parent, icon_get("dlg_error"), error.c_str());
    return error.empty() && !is_stopped;
}

} // namespace

bool job_copy_export(GtkWidget *parent, const job_place &job, const std::string &directory)
{
    return run(parent, lang_get_string("job", "Export job"),
               [&](const job_copy &copy) { return job_export(job, directory, copy); });
}

bool job_copy_import(GtkWidget *parent, const std::string &source, const std::string &capture_top,
                     job_place &made)
{
    made = {};
    run(parent, lang_get_string("job", "Import job"),
        [&](const job_copy &copy) { return job_import(source, capture_top, made, copy); });
    return !made.pointer.empty();
}
