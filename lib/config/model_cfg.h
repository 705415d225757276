#pragma once

#include <atomic>

// What differs from one scanner model to the next, from the model's own settings file.

extern std::atomic<bool> model_cfg_refresh_scanner_viewer; // a scan also renews the picture at the scanner

// Null: the model has no file, and the defaults hold. A file that cannot be read changes nothing.
void model_cfg_read_file(const char *path);
