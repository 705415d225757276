#include "windows/finalize_window.h"

#include "commands/app_running.h"
#include "config/global_prop.h"
#include "dialog/clv_top.h"
#include "dialog/window_front.h"
#include "foundation/lang.h"
#include "windows/clv_finalize.h"
#include "windows/finalize_dialogs.h"

#include <utility>

namespace
{

GtkWidget *own_window = nullptr; // of this program's queue; null: none

// `raise`: brings kvn-finalize to the front when that has the queue.
GtkWidget *queue_of_program(bool raise)
{
    if (own_window)
        return finalize_window_queue(own_window);
    if (!global_prop.finalize_enabled || (!global_prop.test_scan && app_running(FINALIZE_WINDOW_NAME, raise)))
        return nullptr;
    own_window = finalize_window_new();
    app_running_set_raise(
        [] {
            if (own_window)
                window_present(own_window);
        },
        FINALIZE_WINDOW_NAME);
    on_signal(own_window, "destroy", [] { own_window = nullptr; });
    on_event(own_window, "delete-event", [](GdkEvent *) {
        gtk_widget_hide(own_window);
        return true;
    });
    GtkWidget *queue = finalize_window_queue(own_window);
    clv_finalize_set_policy(queue, FINALIZE_SHOW_WINDOW);
    return queue;
}

} // namespace

GtkWidget *finalize_window_new()
{
    GtkWidget *top = clv_top_new(1120, 360);
    gtk_widget_set_name(top, "ClvKvnFinalize");
    gtk_window_set_title(GTK_WINDOW(top), lang_get_string("finalize", "Finalize"));
    GtkWidget *queue = clv_finalize_new();
    gtk_container_add(GTK_CONTAINER(top), queue);
    gtk_widget_show(queue);
    return top;
}

GtkWidget *finalize_window_queue(GtkWidget *top) { return gtk_bin_get_child(GTK_BIN(top)); }

GtkWidget *finalize_init(std::function<void(const finalize_job_request &)> requested)
{
    finalize_dialogs_init([requested = std::move(requested)](const finalize_job_request &request) {
        if (GtkWidget *queue = queue_of_program(false)) // kvn-finalize may have ended since
            clv_finalize_get_queue(queue).update();
        if (requested)
            requested(request);
    });
    return queue_of_program(true);
}

void finalize_present()
{
    if (queue_of_program(true))
        window_present(own_window);
}

void finalize_look(finalize_row &job)
{
    if (GtkWidget *widget =
            queue_of_program(false)) // from now on, when kvn-finalize has ended with work to do
        if (const finalize_queue &queue = clv_finalize_get_queue(widget); queue.works())
            if (const finalize_row *row = queue.find(job.job_id)) {
                job = *row;
                return;
            }
    finalize_row_look(job);
}

void finalize_deinit()
{
    if (own_window)
        gtk_widget_destroy(own_window);
}
