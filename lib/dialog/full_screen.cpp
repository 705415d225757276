#include "dialog/full_screen.h"

#include "dialog/widget_class.h"

#include <gdk/gdkkeysyms.h>

GtkWidget *full_screen_new(GtkWidget *of, std::function<void()> leave)
{
    GtkWidget *const below = gtk_widget_get_toplevel(of), *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_modal(GTK_WINDOW(window), TRUE);
    if (gtk_widget_is_toplevel(below)) {
        gtk_window_set_transient_for(GTK_WINDOW(window), GTK_WINDOW(below));
        for (GSList *keys = gtk_accel_groups_from_object(G_OBJECT(below)); keys; keys = keys->next)
            gtk_window_add_accel_group(GTK_WINDOW(window), GTK_ACCEL_GROUP(keys->data));
    }
    if (full_screen_share_keys)
        full_screen_share_keys(window, below);
    on_event(window, "key-press-event", [leave](GdkEvent *event) {
        if (event->key.keyval != GDK_KEY_Escape)
            return false;
        leave();
        return true;
    });
    on_event(window, "delete-event", [leave](GdkEvent *) {
        leave();
        return true;
    });
    GdkScreen *const screen = gtk_widget_get_screen(of);
    GdkRectangle all = {}; // also where no window manager helps
    gdk_screen_get_monitor_geometry(
        screen,
        gtk_widget_get_window(below)
            ? gdk_screen_get_monitor_at_window(screen, gtk_widget_get_window(below))
            : 0,
        &all);
    gtk_window_set_default_size(GTK_WINDOW(window), all.width, all.height);
    gtk_window_fullscreen(GTK_WINDOW(window));
    return window;
}
