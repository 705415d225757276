/*
 * Hands signals and the destruction of widgets over to the GUI thread, with a reference that keeps
 * the widget's memory valid until then.
 */
#include "dialog/thread_signal_emit.h"

#include "dialog/widget_class.h"
#include "foundation/log.h"
#include "platform/gui_call.h"

#include <string>

bool thread_signal_emit(GtkWidget *widget, const char *signal, gpointer data, std::function<void()> unused)
{
    // `unused` is not called in this case: the data stays with the caller.
    if (!widget || !signal) {
        LogPrint(LOG_TIME, "thread_signal_emit: ERROR: no %s\n", widget ? "signal" : "widget");
        return false;
    }
    // The widget is held by the call alone, so that it is let go on the GUI thread.
    gui_post([held = hold_widget(widget), signal = std::string(signal), data, unused = std::move(unused)] {
        // Checked on delivery, not on sending, since the widget may be unrealized or destroyed in
        // between.
        if (gtk_widget_get_realized(held.get())) {
            g_signal_emit_by_name(held.get(), signal.c_str(), data);
            return;
        }
        LogPrint(LOG_TIME, "thread_signal_emit: WARNING: no widget for >%s< any more\n", signal.c_str());
        if (unused)
            unused();
    });
    return true;
}

void destroy_from_thread(GtkWidget *widget)
{
    gui_post([held = hold_widget(widget)] { gtk_widget_destroy(held.get()); });
}
