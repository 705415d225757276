#pragma once

#include <string>

// The key of enciphered settings values: a setting of its own that all programs of a user share, one line
// in a file that only the user may read. The file is created with the built-in value when there is none.
//
// Throws std::system_error when the file is there but cannot be read: with any other key, passwords would
// be read wrong, and lost at the next write.
const std::string &settings_key();

// Names the file, before the key is first used. "settings-key" in the user's configuration directory
// of the system until then.
void settings_key_set_file(const char *path);
