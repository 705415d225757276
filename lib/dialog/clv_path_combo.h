#pragma once

#include "dialog/widget_class.h"

#include <functional>
#include <string>

// A row to choose a folder: those used lately, one that is browsed for, or the default. The choice goes into
// the program's settings at once. The history is this user's, in a file of its own.

struct clv_path_combo_use {
    const char *label = "", *tooltip = nullptr; // the tooltip of "Browse"
    const char *browser_title = nullptr;        // null: a general one
    const char *file = nullptr;                 // the name of the history's file; null: none is kept
    const char *cfg_id = nullptr;               // the setting, such as "KvnProperties.CapturePath"
    const char *env_id = nullptr;               // the variable that stands in while the setting is empty
    const char *def_id = nullptr;               // the variable with the default
};

GType clv_path_combo_get_type();
GtkWidget *clv_path_combo_new(const clv_path_combo_use &use);
std::string clv_path_combo_get_path(GtkWidget *combo); // empty: none is chosen
// Shows another one than the program's settings have, such as that of an open job. They stay as they are.
void clv_path_combo_show_path(GtkWidget *combo, const std::string &path);
void clv_path_combo_on_change(GtkWidget *combo, std::function<void()> changed); // whoever changes it
