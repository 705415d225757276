/*
 * Blocks in a main loop of its own until a window is answered, closed or hidden. modal_run() keeps
 * its state in a `run` on the stack and lists it in `runs`, where modal_end() and modal_end_all()
 * find it. modal_ask() adds the destruction of the window, and modal_set_parent() is meant to be
 * called before the window is shown.
 */
#include "dialog/modal_run.h"

#include <algorithm>
#include <vector>

namespace
{

struct run {
    GtkWidget *window;
    int result;
    GMainLoop *loop = g_main_loop_new(nullptr, FALSE);
    bool over = false;

    // The first end counts. After modal_end(window, 1), hiding the window calls window_gone(),
    // which finds `over` set and leaves the result at 1.
    void end(int with)
    {
        if (over)
            return;
        over = true;
        result = with;
        g_main_loop_quit(loop);
    }
};
std::vector<run *> runs; // the innermost last

void window_gone(GtkWidget *, run *self) { self->end(self->result); }

} // namespace

int modal_run(GtkWidget *window, int otherwise)
{
    run self{window, otherwise};
    // The window may be destroyed while the loop runs; the reference keeps the object valid for
    // the calls after it.
    g_object_ref(window);
    const gulong handlers[] = {
        g_signal_connect(window, "destroy", G_CALLBACK(window_gone), &self),
        g_signal_connect(window, "hide", G_CALLBACK(window_gone), &self),
    };
    const bool was_modal = gtk_window_get_modal(GTK_WINDOW(window));
    gtk_window_set_modal(GTK_WINDOW(window), TRUE);
    gtk_window_present(GTK_WINDOW(window));

    runs.push_back(&self);
    if (!self.over)
        g_main_loop_run(self.loop);
    runs.erase(std::find(runs.begin(), runs.end(), &self));

    for (const gulong handler : handlers)
        if (g_signal_handler_is_connected(window, handler))
            g_signal_handler_disconnect(window, handler);
    gtk_window_set_modal(GTK_WINDOW(window), was_modal);
    g_main_loop_unref(self.loop);
    g_object_unref(window);
    return self.result;
}

void modal_end(GtkWidget *window, int result)
{
    // Skips runs that have ended but not yet returned: with two runs of one window, two calls in a
    // row end the inner and then the outer one.
    const auto found = std::find_if(runs.rbegin(), runs.rend(),
                                    [&](const run *one) { return one->window == window && !one->over; });
    if (found != runs.rend())
        (*found)->end(result);
}

void modal_end_all()
{
    for (run *one : runs)
        one->end(one->result);
}

int modal_ask(GtkWidget *window, int otherwise)
{
    g_object_ref(window);
    const int result = modal_run(window, otherwise);
    gtk_widget_destroy(window);
    g_object_unref(window);
    return result;
}

void modal_set_parent(GtkWidget *window, GtkWidget *widget)
{
    GtkWidget *parent = widget ? gtk_widget_get_toplevel(widget) : nullptr;
    // For a widget that is in no window yet, gtk_widget_get_toplevel returns its topmost ancestor,
    // which need not be a window.
    if (!parent || !gtk_widget_is_toplevel(parent) || parent == window) {
        gtk_window_set_position(GTK_WINDOW(window), GTK_WIN_POS_CENTER);
        return;
    }
    gtk_window_set_transient_for(GTK_WINDOW(window), GTK_WINDOW(parent));
    gtk_window_set_destroy_with_parent(GTK_WINDOW(window), TRUE);
    gtk_window_set_position(GTK_WINDOW(window), GTK_WIN_POS_CENTER_ON_PARENT);
}
