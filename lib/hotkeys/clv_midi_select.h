#pragma once

#include <gtk/gtk.h>

// The MIDI devices, and which of them are to press buttons.
GtkWidget *clv_midi_select_new();

// Runs it, and keeps the choice in that file. Not 0: it could not, which the user has been told.
int clv_midi_select_run(GtkWidget *parent, const char *path);
