#pragma once

#include <gtk/gtk.h>

// Starts GTK once for each process, and puts windows in place of what code without windows asks and tells.
// False: there is no display.
bool kvn_gtk_init(int *argc, char ***argv);
void kvn_gtk_main(); // until misc_destroy or gtk_main_quit
void misc_destroy(); // a "destroy" handler that ends the main loop

// A text that may come from outside as Pango markup: escaped.
PangoFontDescription *kvn_pango_font_description_from_string(const char *text);

enum clv_toolbar_element { TOOLBAR_SEPARATOR, TOOLBAR_BUTTON, TOOLBAR_TOGGLE, TOOLBAR_RADIO, TOOLBAR_WIDGET };
GtkToolItem *clv_toolbar_append_element(GtkToolbar *toolbar, clv_toolbar_element type, GtkWidget *widget,
                                        const char *label, const char *tooltip, GtkWidget *icon,
                                        GCallback callback, gpointer user_data);
