#pragma once

#include <gtk/gtk.h>

#include <string>
#include <vector>

// The choosers for files and folders. `parent` may be any widget of the asking window, or null; so may every
// text. An empty result: the user cancelled.

struct file_filter {
    std::string name, patterns; // "Log file (*.log)", "*.log"; more than one pattern: joined by ';'
};
file_filter file_filter_of(const std::string &text); // "Log file (*.log)" alone, as layout scripts have it

std::string dir_sel(GtkWidget *parent, const char *title, const char *folder);
std::string file_sel_read(GtkWidget *parent, const char *title, const char *folder, const char *file,
                          const std::vector<file_filter> &filters = {});
// The file gets this extension, unless it has it; null: that of the filter, where one "*.log" is all. Asks
// before one is replaced.
std::string file_sel_write(GtkWidget *parent, const char *title, const char *folder, const char *file,
                           const std::vector<file_filter> &filters = {}, const char *extension = nullptr);
std::vector<std::string> file_sel_multiple(GtkWidget *parent, const char *title, const char *folder,
                                           const std::vector<file_filter> &filters = {});
