#pragma once

#include <functional>
#include <gtk/gtk.h>
#include <string>

// Asks for the printer, and prints the picture in its own size, or as large as the paper allows. The user's
// printer and its settings are remembered. Returns at once; `done` gets what went wrong, for the user, or an
// empty text.
void print_page(GtkWidget *parent, const std::string &file, const std::string &name,
                std::function<void(const std::string &error)> done);
