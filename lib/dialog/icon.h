#pragma once

#include <gtk/gtk.h>

#include <cstdio>
#include <string>

// The named icons of all programs. An icon set of the user may replace each; the others come from data/icons.

GtkWidget *icon_get(const char *name);        // a new GtkImage; null: there is no such icon
GdkPixbuf *icon_get_pixbuf(const char *name); // stays with the table; null: none

struct icon_row {
    const char *name, *file_base; // "exit", "ICON_exit"
    bool listed;                  // in the overview of icons
};
const icon_row *icon_first();
const icon_row *icon_next(bool listed); // null: that was the last
void icon_list(FILE *out);              // the names of the files that an icon set may hold

std::string icon_dir_built_in();
// The file of an icon in the folder of an icon set; empty: the set has none.
std::string icon_file(const std::string &directory, const char *file_base);

GList *kvn_get_logo_list(); // for the corner of every window; stays with the table

// The pointer shapes of the image views and tools, by number; 0 and unknown ones give the default.
void cursor_set(GtkWidget *widget, int index);
