#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <string>
#include <vector>

struct signal_command;

// What the windows with pages offer for the one that their user works in: "<prefix>-zomm-plus", "-image-left"
// and their like. They only look, whatever else runs. `view` gives null when there is none.
std::vector<signal_command> view_commands(const std::string &prefix, std::function<GtkWidget *()> view);
