#pragma once

#include <gtk/gtk.h>

// What is on can be seen at any time: GTK would only show it while the pointer is elsewhere and the button
// can be pressed. Once for each button.
void toggle_shows_pressed(GtkWidget *button);
