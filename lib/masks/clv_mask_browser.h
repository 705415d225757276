#pragma once

#include <gtk/gtk.h>

#include <optional>
#include <string>

// A dialog above the window of `parent` that chooses one of a job's masks (masks/mask_file.h), or names the
// one to be saved. What went wrong it tells the user itself.

// The name that the mask was stored under. Empty: it was not stored.
std::string tool_misc_save_mask_browse(GtkWidget *parent, const char *job, const char *mask, int typ);
std::string tool_misc_mask_browse_name(GtkWidget *parent, const char *job, int typ); // empty: none
std::optional<std::string> tool_misc_load_mask_browse(GtkWidget *parent, const char *job, int typ);
