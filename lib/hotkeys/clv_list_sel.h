#pragma once

#include "dialog/clv_dialog.h"

#include <optional>
#include <string>
#include <vector>

// Lets the user put together the command of a hotkey from a list of commands, each with a description. The
// run gives 0 when it is to be taken.

struct list_sel_choice {
    std::string command, description;
};
GtkWidget *clv_list_sel_new(std::vector<list_sel_choice> choices);
void clv_list_sel_set_list(GtkWidget *dialog, std::vector<std::string> commands);
std::string clv_list_sel_get_str(GtkWidget *dialog); // "move pos1; ctrl img save; "
// Completes a command before it is added; nothing: it is not added.
void clv_list_sel_set_add(GtkWidget *dialog,
                          std::function<std::optional<std::string>(const std::string &command)> complete);
