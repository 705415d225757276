#pragma once

#include <gtk/gtk.h>

// Starts GTK once for each process, on the thread that is the GUI thread from now on, and puts windows in
// place of what code without windows asks and tells. They have the look that ships, and that of the
// environment once there is one. False: there is no display.
bool kvn_gtk_init(int *argc, char ***argv);
// GTK's own buttons and questions get our icons: those of the environment by themselves.
void kvn_gtk_use_icons();
void kvn_gtk_main(); // until misc_destroy or gtk_main_quit; then no thread waits for the GUI any more

void misc_destroy(); // a "destroy" handler that ends the main loop and every open question
// A "delete-event" handler that asks whether to close the window. TRUE: it stays.
gboolean misc_delete_event_ask(GtkWidget *window, GdkEvent *event, gpointer data);

// Every font setting goes through here: some languages need a font of their own.
PangoFontDescription *kvn_pango_font_description_from_string(const char *text);

enum clv_toolbar_element { TOOLBAR_SEPARATOR, TOOLBAR_BUTTON, TOOLBAR_TOGGLE, TOOLBAR_RADIO, TOOLBAR_WIDGET };
// Adds an element at the end. `widget` is a radio button of the same group, or the element itself; it, the
// texts, the icon and the callback may be null. Null: there is no tool bar.
GtkToolItem *clv_toolbar_append_element(GtkToolbar *toolbar, clv_toolbar_element type, GtkWidget *widget,
                                        const char *label, const char *tooltip, GtkWidget *icon,
                                        GCallback callback, gpointer user_data);
