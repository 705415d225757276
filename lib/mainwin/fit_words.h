#pragma once

#include <gtk/gtk.h>

// The place of a bar whose buttons have words, which other languages make longer. Where the window is too
// narrow the longest ones are cut, and tooltips have the rest; else the last buttons would lie outside.
GtkWidget *fit_words_new();
