#pragma once

#include "hotkeys/signal_description.h"
#include "script/hotkey_cmd_list.h"

#include <gtk/gtk.h>

// Everything that a hotkey can be made of, to choose from: the signals, and the other commands of programs.
// It emits "signal-insert" and "signal-append" for the selected one.
GtkWidget *clv_signal_list_new();
void clv_signal_list_load(GtkWidget *list, std::vector<signal_description> signals);
void clv_signal_list_set_policy(GtkWidget *list,
                                unsigned flags);                // shows signals that share a bit; at first 13
std::optional<hotkey_cmd> clv_signal_list_get(GtkWidget *list); // nothing is selected
