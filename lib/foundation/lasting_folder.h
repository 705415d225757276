#pragma once

#include <string>

// This folder is there, and stays: cre_dir makes nothing in it while it is not to be found. Its disk has then
// gone for a moment, and what was made in the empty mount point would be hidden as soon as it is back. Called
// once, before any thread is started.
void set_lasting_folder(const std::string &folder);
bool is_away_with_lasting_folder(const std::string &path); // it lies in there, and that has gone
