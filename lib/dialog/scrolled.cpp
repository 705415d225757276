/*
 * Wraps a widget in a scrolled window that asks for its content's height up to a limit and scrolls
 * vertically beyond it.
 */
#include "dialog/scrolled.h"

#include <algorithm>

GtkWidget *scrolled_new(GtkWidget *content, int most_height)
{
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    GtkScrolledWindow *window = GTK_SCROLLED_WINDOW(scrolled);
    gtk_scrolled_window_set_policy(window, GTK_POLICY_NEVER, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_add_with_viewport(window, content);
    GtkWidget *viewport = gtk_bin_get_child(GTK_BIN(scrolled));
    gtk_viewport_set_shadow_type(GTK_VIEWPORT(viewport), GTK_SHADOW_NONE);
    // Moving the focus to a widget out of sight changes this adjustment, which scrolls the widget
    // into view.
    gtk_container_set_focus_vadjustment(GTK_CONTAINER(viewport), gtk_scrolled_window_get_vadjustment(window));
    const auto size = +[](GtkWidget *self, GtkRequisition *wanted, gpointer most) {
        GtkRequisition whole;
        gtk_widget_get_child_requisition(gtk_bin_get_child(GTK_BIN(self)), &whole);
        // With a limit of 400, content of 250 asks for 250 and content of 900 for 400; the width
        // stays as GTK worked it out.
        wanted->height = std::min(whole.height, GPOINTER_TO_INT(most));
    };
    g_signal_connect(scrolled, "size-request", G_CALLBACK(size), GINT_TO_POINTER(most_height));
    gtk_widget_show_all(scrolled);
    return scrolled;
}
