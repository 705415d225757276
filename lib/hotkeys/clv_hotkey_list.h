#pragma once

#include "hotkeys/hotkey_src.h"
#include "hotkeys/signal_description.h"

#include <gtk/gtk.h>

#include <vector>

// The editor of a hotkey_src: its pages, the buttons of the selected page, and the commands of the selected
// button, side by side. It emits "changed" after each change, and "label-changed" when another page or button
// is selected or renamed.

GtkWidget *clv_hotkey_list_new();
void clv_hotkey_list_show_commands_only(GtkWidget *list);
void clv_hotkey_list_set_signals(GtkWidget *list,
                                 std::vector<signal_description> signals); // how they are called

void clv_hotkey_list_set(GtkWidget *list, hotkey_src src);
const hotkey_src &clv_hotkey_list_get(GtkWidget *list);
// The other trees of the view: what they bind cannot be learned.
void clv_hotkey_list_set_others(GtkWidget *list, std::vector<hotkey_src> others);
std::string
clv_hotkey_list_get_label(GtkWidget *list); // "page -> button" of what is selected; empty: nothing

// The commands of the selected button. The first ones make a page and a button for themselves if there is
// none.
const std::vector<hotkey_cmd> &clv_hotkey_list_get_commands(GtkWidget *list);
void clv_hotkey_list_set_commands(GtkWidget *list, std::vector<hotkey_cmd> commands);
void clv_hotkey_list_insert(GtkWidget *list, hotkey_cmd command); // before the selected one
void clv_hotkey_list_append(GtkWidget *list, hotkey_cmd command);
void clv_hotkey_list_remove_main(GtkWidget *list); // the page, button or command that had the focus last

// Binds the selected button to what the user presses; its old binding ends. The dialog around the list tells
// how it went. A key that works the windows is not taken.
bool clv_hotkey_list_set_key(GtkWidget *list, const GdkEventKey &key);
void clv_hotkey_list_set_midi(GtkWidget *list, const midi_message &message);
