#pragma once

#include <string>

// A new id for keys, MIDI devices and other programs to press a button by: never the same twice.
std::string kvn_script_gen_button_id(const char *prefix);
