#pragma once

#include <gtk/gtk.h>

// The MIDI devices, and which of them are to press buttons. Run it with clv_dialog_run_with_toplevel, then
// keep the choice with midi_devices_save_file.
GtkWidget *clv_midi_select_new();
