#pragma once

#include <gtk/gtk.h>

// The table of a signal description: which signals users may choose, and what they are called.
GtkWidget *clv_signal_edit_new();
bool clv_signal_edit_set_list(GtkWidget *editor,
                              const char *path); // false: it cannot be read, and nothing changes

int main_signal_edit(int argc, char **argv); // kvn-test signal-edit [file]
