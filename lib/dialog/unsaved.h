#pragma once

#include <functional>
#include <gtk/gtk.h>

// What a window holds unsaved when the program ends and nobody can be asked any more: at the end of the
// session, and when the display has gone. `keep` writes it where the window finds it the next time. It asks
// and shows nothing.
void unsaved_keep_with(GtkWidget *window, std::function<void()> keep);
void unsaved_keep_all();
