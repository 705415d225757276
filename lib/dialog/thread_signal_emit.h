#pragma once

#include <gtk/gtk.h>

#include <functional>

// From any thread: the GUI thread emits the widget's own GObject signal, with `data` as its one argument, and
// the caller goes on at once. Signals arrive in the order in which they were sent. The data belongs to the
// receiver; `unused` frees it when there is none, since the widget has gone or is not realized. False: no
// widget or signal.
bool thread_signal_emit(GtkWidget *widget, const char *signal, gpointer data = nullptr,
                        std::function<void()> unused = {});

// Destroys the widget on the GUI thread, and does not wait.
void destroy_from_thread(GtkWidget *widget);
