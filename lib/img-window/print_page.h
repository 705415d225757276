#pragma once

#include <gtk/gtk.h>
#include <string>

// Asks for the printer, and prints the picture in its own size, or as large as the paper allows. The user's
// printer and its settings are remembered. What went wrong, for the user; empty: nothing.
std::string print_page(GtkWidget *parent, const std::string &file, const std::string &name);
