#include "dialog/thread_signal_emit.h"

#include "foundation/log.h"

#include <string>

namespace
{

struct emission {
    GtkWidget *widget; // held
    std::string signal;
    gpointer data;
    std::function<void()> unused;
};

gboolean emit(gpointer user_data)
{
    const auto &[widget, signal, data, unused] = *static_cast<emission *>(user_data);
    if (gtk_widget_get_realized(widget)) {
        g_signal_emit_by_name(widget, signal.c_str(), data);
        return G_SOURCE_REMOVE;
    }
    LogPrint(LOG_TIME, "thread_signal_emit: WARNING: no widget for >%s< any more\n", signal.c_str());
    if (unused)
        unused();
    return G_SOURCE_REMOVE;
}

void forget(gpointer user_data)
{
    auto *done = static_cast<emission *>(user_data);
    g_object_unref(done->widget);
    delete done;
}

} // namespace

bool thread_signal_emit(GtkWidget *widget, const char *signal, gpointer data, std::function<void()> unused)
{
    if (!widget || !signal) {
        LogPrint(LOG_TIME, "thread_signal_emit: ERROR: no %s\n", widget ? "signal" : "widget");
        return false;
    }
    g_object_ref(widget);
    g_idle_add_full(G_PRIORITY_DEFAULT, emit, new emission{widget, signal, data, std::move(unused)}, forget);
    return true;
}
