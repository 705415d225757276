#pragma once

#include <gtk/gtk.h>

#include <string>

// An entry holds only UTF-8, and cuts all else: a folder "M\xFCller" of an old server becomes "M". A text
// that was set here is shown readably, and comes back as it was until the user changes it.
void entry_set_text(GtkWidget *entry, const std::string &text);
std::string entry_text(GtkWidget *entry);
