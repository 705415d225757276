#pragma once

#include "dialog/clv_dialog.h"

#include <string>

// Lets the user choose one of the entries that lie in up to three folders, such as a view, and makes the line
// of a hotkey program that chooses the same entry. The run gives SELECT_DONE, SELECT_EXECUTE (also for a
// double click) or 1.

enum clv_select_result { SELECT_DONE = 0, SELECT_EXECUTE = 4 };
enum clv_select_policy { SELECT_EXECUTE_BUTTON = 1, SELECT_SELECT_BUTTON = 2 }; // neither at first

GtkWidget *clv_select_new();
void clv_select_set_policy(GtkWidget *dialog, int bits);
// As clv_browser_set_path.
void clv_select_set_path(GtkWidget *dialog, const char *built_in, const char *user, const char *job,
                         const char *pattern);
void clv_select_set_files(GtkWidget *dialog);                      // an entry is a file, not a folder
void clv_select_set_signal(GtkWidget *dialog, const char *signal); // of the hotkey line; null: none

// Of the entry selected; empty when there is none.
std::string clv_select_get_file(GtkWidget *dialog);
std::string clv_select_get_msg(GtkWidget *dialog);        // "name=A%203&location=user"
std::string clv_select_get_signal_msg(GtkWidget *dialog); // the hotkey line
