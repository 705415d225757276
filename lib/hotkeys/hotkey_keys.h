#pragma once

#include <gdk/gdk.h>

#include <string>

// Keys as files hold them: GDK's number of the key, and the modifiers that were held with it. To files, 16 is
// AltGr; what else that bit means to the display, as Num Lock does, is no part of a hotkey.

// For learning a key and for finding it again.
unsigned hotkey_get_state(const GdkEventKey &key);

std::string hotkey_gen_text(unsigned state, unsigned key_value);      // "Ctrl+Shift+F5"; in files and ids
std::string hotkey_gen_key_label(unsigned state, unsigned key_value); // the same for the user

// It writes a letter: where a text is being typed, it belongs there.
bool hotkey_writes_text(const GdkEventKey &key);
bool if_gdk_key_reserved(unsigned key_value); // works the windows, and cannot be a hotkey
