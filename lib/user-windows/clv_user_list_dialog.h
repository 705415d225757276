#pragma once

#include <gtk/gtk.h>

// The window in which users and the rights of their groups are managed.

GtkWidget *clv_user_list_dialog_new();
// As clv_user_list_set_files and clv_modes_set_files. False: the user is told that it cannot be read.
bool clv_user_list_dialog_set_user_files(GtkWidget *dialog, const char *shipped, const char *file);
bool clv_user_list_dialog_set_modes_files(GtkWidget *dialog, const char *shipped, const char *file);

// Opens it above the window for the lists in use, unless the current user may not. The rights hold at once.
int clv_user_management(GtkWidget *window);
