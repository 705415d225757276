#pragma once

#include "job/scan_sets.h"

#include <gtk/gtk.h>

#include <optional>
#include <string>

// Dialogs that ask the user where settings are kept (saved_settings.h), above the window of `parent`. What
// went wrong they tell the user themselves. Nothing, or 1: cancelled, or it went wrong.

// Under a name in a job, whose directory is given.
int settings_misc_save_settings_browse(GtkWidget *parent, const char *job, const char *settings, int kind);
std::optional<std::string> settings_misc_load_settings_browse(GtkWidget *parent, const char *job, int kind);

// In a file "*.drx-set-templ".
int settings_file_save_browse(GtkWidget *parent, const scan_set &set);
std::optional<scan_set> settings_file_load_browse(GtkWidget *parent);
