#pragma once

#include "dialog/widget_class.h"

// The developers' window: switches, signals, and a page of their own from "kvn-debug.kvn-scr" in the folder
// of layout scripts.

GType clv_kvn_debug_get_type();
GtkWidget *clv_kvn_debug_new();
void kvn_debug_dialog(GtkWidget *parent); // shows it once in a program's life

void kvn_signal_entry_load(); // asks for a file of signals, and runs it
