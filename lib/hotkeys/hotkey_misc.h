#pragma once

#include <gtk/gtk.h>

#include <optional>
#include <string>

// What the editors of hotkeys share.

// Files of the user's hotkeys. Each kind has its own folder and name, which the next choice begins with.
// Empty: the user cancelled.
enum hotkey_file_kind { HOTKEY_FILE_SCRIPT = 1, HOTKEY_FILE_SOURCE = 2 };
std::string hotkey_get_read_file_name(GtkWidget *parent, hotkey_file_kind kind, const char *title);
std::string hotkey_get_write_file_name(GtkWidget *parent, hotkey_file_kind kind, const char *title);

// Ask for what completes a command. Nothing: the user cancelled.
std::optional<int> clv_hotkey_misc_get_integer(GtkWidget *parent, const char *prompt, int minimum,
                                               int maximum);
std::optional<std::string> clv_hotkey_misc_get_string(GtkWidget *parent, const char *prompt);
