#pragma once

#include <gtk/gtk.h>

// What is on can be seen at any time: GTK would only show it while the pointer is elsewhere and the button
// can be pressed. After each "toggled".
void toggle_paint_pressed(GtkWidget *button);
