#pragma once

#include "config/kvn_cfg.h"
#include "dialog/clv_dialog.h"

#include <string>

// Asks for the name of a job or a job template, with a short comment and the values of its job index. It
// tells when the name is taken while the user types, and asks before that is overwritten. The run gives 0
// when the name was confirmed.

GtkWidget *clv_file_name_select_new();
void clv_file_name_select_set_path(GtkWidget *dialog,
                                   const char *directory); // where names may be taken; null: nowhere
void clv_file_name_select_set_name(GtkWidget *dialog, const char *name);
std::string clv_file_name_select_get_name(GtkWidget *dialog); // a plain file name
void clv_file_name_select_set_short_comment(GtkWidget *dialog, const char *text);
std::string clv_file_name_select_get_short_comment(GtkWidget *dialog);

// The form of the job index, described by a layout script. `set_cfg` stores its values into the settings and
// writes them, `get_cfg` shows those of the settings.
void clv_file_name_select_set_script(GtkWidget *dialog, const char *file);
void clv_file_name_select_set_cfg(GtkWidget *dialog, std::shared_ptr<kvn_cfg> cfg);
void clv_file_name_select_get_cfg(GtkWidget *dialog, std::shared_ptr<kvn_cfg> cfg);

// Writes the file "job" of a template in that directory. What else the file holds stays. 1: it could not, and
// the user has been told.
int clv_file_name_select_save_job_file(GtkWidget *dialog, const char *directory, const char *name,
                                       bool default_template);
