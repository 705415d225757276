#include "dialog/app_running_widget.h"

#include "config/app_running.h"

void set_app_running_widget(GtkWidget *window)
{
    static gpointer main_window = nullptr; // null again when it has gone
    if (main_window)
        g_object_remove_weak_pointer(G_OBJECT(main_window), &main_window);
    main_window = window;
    g_object_add_weak_pointer(G_OBJECT(window), &main_window);
    app_running_set_raise([] {
        if (!main_window)
            return;
        // Window managers keep a window from coming to the front by itself, but not from being opened again.
        gtk_window_iconify(GTK_WINDOW(main_window));
        gtk_window_present(GTK_WINDOW(main_window));
    });
}
