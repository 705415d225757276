#pragma once

#include "dialog/record_table.h"

#include <string>

// As searches compare it: in small letters.
std::string search_text(const std::string &text);
// Empties the entry of a search and leads back to it.
GtkWidget *search_clear_button_new(GtkWidget *entry);

// Fills the box with what panels that offer a long list are made of: the help of the selected record, a
// search, and the table under its title. `below` may be null: the panel's own part, under the table.
void search_table_fill(GtkWidget *box, any_record_table &table, const char *title,
                       std::function<std::string()> help, GtkWidget *below = nullptr);
