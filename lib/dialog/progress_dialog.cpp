/*
 * Runs `work` on a worker while a dialog with a progress bar waits in its own loop. Percentages go
 * from the work through worker_show() to the bar, and the worker's second function ends the dialog
 * with 0. Cancel and closing the window only request a stop, so `work` has to look at its token to
 * end early.
 */
#include "dialog/progress_dialog.h"

#include "dialog/dialog_rows.h"
#include "foundation/lang.h"
#include "platform/worker.h"

void progress_dialog_run(GtkWidget *parent, const char *title,
                         const std::function<void(const std::stop_token &stop,
                                                  const std::function<void(int percent)> &progress)> &work)
{
    std::stop_source cancel;
    GtkWidget *const dialog = clv_dialog_new(), *const bar = gtk_progress_bar_new();
    const widget_hold held = hold_widget(bar); // the work tells it how far it is, until it has noticed
    clv_dialog_set_title(dialog, title);
    clv_dialog_set_policy(dialog, DIALOG_CENTER | DIALOG_NO_ESCAPE);
    widget_at_least(bar, 420);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog)), bar, FALSE, FALSE, 10);
    clv_dialog_add_button(dialog, nullptr, lang_get_string("common", "_Cancel"), nullptr, [&] {
        cancel.request_stop();
        clv_dialog_set_status_line(dialog, 0, lang_get_string("job", "Stopping"));
    });
    {
        // The block destroys the worker before the dialog and before `cancel`, both of which its
        // functions use.
        worker working;
        working.run(
            [&](const std::stop_token &end) {
                work(cancel.get_token(), [&](int percent) {
                    worker_show(end, [bar, percent] {
                        const std::string text = std::to_string(percent) + " %";
                        // The bar takes a fraction from 0 to 1: 42 percent becomes 0.42, with the
                        // text "42 %".
                        gtk_progress_bar_set_fraction(GTK_PROGRESS_BAR(bar), percent / 100.0);
                        gtk_progress_bar_set_text(GTK_PROGRESS_BAR(bar), text.c_str());
                    });
                });
            },
            [dialog] { clv_dialog_quit(dialog, 0); });
        if (clv_dialog_run_with_toplevel(dialog, parent, false) != 0)
            cancel.request_stop(); // the window was closed
    }
    gtk_widget_destroy(dialog);
}
