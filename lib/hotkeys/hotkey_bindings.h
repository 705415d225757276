#pragma once

#include "hotkeys/hotkey_db.h"

#include <gtk/gtk.h>

#include <functional>

// The keys and MIDI events of the active user view at work: they press the buttons of its side bars and
// menus. GUI thread.

// Once, with the main window: its keys are looked up from then on, and another view brings its own.
void hotkey_db_init(GtkWidget *window);
void hotkey_db_load(); // again, after the file has changed

// Each message of a device. True: it has pressed a button, or will when what runs has ended.
bool hotkey_db_midi_event(const midi_message &message);

// While an editor learns what the user presses, it gets that, and nothing else happens. Null: no longer.
void hotkey_db_set_midi_callback(std::function<void(const midi_message &message)> learn);
