#pragma once

#include "dialog/clv_dialog.h"
#include "job/custom_format_settings.h"
#include "naming/clv_index_list.h"

#include <memory>
#include <string>

// The editor of a custom image format: its settings on pages, colour profiles and watermarks that are brought
// into the job, and copies of it. The run gives 0 when the format has been saved.

GType clv_custom_format_get_type();

struct edited_format {
    std::string job_path; // the job's files
    std::string file;     // its name, such as "shipyard_01.image-format"; empty: a new format of the job
    int location;         // of image_format_location
    custom_intermediates sources;
};
GtkWidget *clv_custom_format_new(edited_format file);
void clv_custom_format_set_title(GtkWidget *dialog, const char *title);
void clv_custom_format_set_index_list(GtkWidget *dialog, std::shared_ptr<const clv_index_list> variables);
void clv_custom_format_set_par(GtkWidget *dialog, const char *name, const char *value);
std::string clv_custom_format_get_par(GtkWidget *dialog, const char *name);
