#include "jobs/job_copy_dialog.h"

#include "dialog/clv_ask.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "foundation/lang.h"
#include "platform/worker.h"

namespace
{

void run(GtkWidget *parent, const char *title, const std::function<std::string(const job_copy &copy)> &work)
{
    std::stop_source cancel;
    std::string error;
    GtkWidget *const dialog = clv_dialog_new(), *const bar = gtk_progress_bar_new();
    const widget_hold held = hold_widget(bar); // the work tells it how far it is, until it has noticed
    clv_dialog_set_title(dialog, title);
    clv_dialog_set_policy(dialog, DIALOG_CENTER | DIALOG_NO_ESCAPE);
    widget_at_least(bar, 420);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog)), bar, FALSE, FALSE, 10);
    clv_dialog_add_button(dialog, nullptr, lang_get_string("common", "_Cancel"), nullptr, [&] {
        cancel.request_stop(); // and the window stays until all is gone that was copied
        clv_dialog_set_status_line(dialog, 0, lang_get_string("job", "Stopping"));
    });
    {
        worker copying;
        copying.run(
            [&](const std::stop_token &end) {
                error = work({.stop = cancel.get_token(), .progress = [&](int percent) {
                                  worker_show(end, [bar, percent] {
                                      const std::string text = std::to_string(percent) + " %";
                                      gtk_progress_bar_set_fraction(GTK_PROGRESS_BAR(bar), percent / 100.0);
                                      gtk_progress_bar_set_text(GTK_PROGRESS_BAR(bar), text.c_str());
                                  });
                              }});
            },
            [dialog] { clv_dialog_quit(dialog, 0); });
        if (clv_dialog_run_with_toplevel(dialog, parent, false) != 0)
            cancel.request_stop(); // the window was closed
    }
    gtk_widget_destroy(dialog);
    if (!error.empty())
        clv_status_msg(parent, icon_get("dlg_error"), error.c_str());
}

} // namespace

void job_copy_export(GtkWidget *parent, const job_place &job, const std::string &directory)
{
    run(parent, lang_get_string("job", "Export job"),
        [&](const job_copy &copy) { return job_store_export(job, directory, copy); });
}

bool job_copy_import(GtkWidget *parent, const std::string &source, const std::string &capture_top,
                     job_place &made)
{
    made = {};
    run(parent, lang_get_string("job", "Import job"),
        [&](const job_copy &copy) { return job_store_import(source, capture_top, made, copy); });
    return !made.pointer.empty();
}
