/*
 * Keeps the latest main window for a raise request, which does nothing once that window has gone.
 */
#include "dialog/app_running_widget.h"

#include "commands/app_running.h"
#include "dialog/window_front.h"

void set_app_running_widget(GtkWidget *window)
{
    static gpointer main_window = nullptr; // null again when it has gone
    // Without this, the end of the earlier window would set the pointer to the new one to null.
    if (main_window)
        g_object_remove_weak_pointer(G_OBJECT(main_window), &main_window);
    main_window = window;
    g_object_add_weak_pointer(G_OBJECT(window), &main_window);
    app_running_set_raise([] {
        if (main_window)
            window_to_front(GTK_WIDGET(main_window));
    });
}
