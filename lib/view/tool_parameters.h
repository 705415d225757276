#pragma once

#include "view/tool.h"

#include <gtk/gtk.h>

// The values of the selected tool, in a frame of its own: its name, colour, place and settings, in the user's
// unit. Follows the tools and their root by itself.
GtkWidget *tool_parameters_new(tool_root &root);
