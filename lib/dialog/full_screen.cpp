/*
 * Lends a window the accelerator groups of the window below it, and turns Escape and a close
 * request into a call of `leave`.
 */
#include "dialog/full_screen.h"

#include "dialog/widget_class.h"

#include <gdk/gdkkeysyms.h>

void full_screen_keys(GtkWidget *window, GtkWidget *of, std::function<void()> leave)
{
    GtkWidget *const below = gtk_widget_get_toplevel(of);
    for (GSList *keys = gtk_accel_groups_from_object(G_OBJECT(below)); keys; keys = keys->next)
        gtk_window_add_accel_group(GTK_WINDOW(window), GTK_ACCEL_GROUP(keys->data)); // the hands know them
    if (full_screen_share_keys)
        full_screen_share_keys(window, below);
    on_event(window, "key-press-event", [leave](GdkEvent *event) {
        if (event->key.keyval != GDK_KEY_Escape)
            return false;
        // True ends the handling of this key here.
        leave();
        return true;
    });
    on_event(window, "delete-event", [leave](GdkEvent *) {
        leave();
        // True keeps GTK from destroying the window itself.
        return true;
    });
}
