#pragma once

#include "dialog/widget_class.h"
#include "naming/clv_index_list.h"

#include <memory>
#include <string>

// The panel with the fields of an index form: what an operator enters for a job, or for each of its pages.
// They can be made, changed, moved and removed, or taken from the variables that the program knows. The
// job's files change only when the owner has them written.

GType clv_index_get_type();

GtkWidget *clv_index_new(int index_typ);                        // INDEX_JOB or INDEX_PAGE
void clv_index_set_dialog(GtkWidget *panel, GtkWidget *dialog); // marked changed with the panel
// The names that are taken. The panel keeps its variables in it, too, so that whoever shares the list can use
// them. Null: nothing but these.
void clv_index_set_index_list(GtkWidget *panel, std::shared_ptr<clv_index_list> variables);

// Shows the form of a job's directory, "job-index-script" or "page-index-script". False: there is none; or
// it cannot be read, which the user has been told, and it is not written over.
bool clv_index_read_templ_file(GtkWidget *panel, const std::string &directory);
// A form without fields has no file. False, and the user has been told: the old file is as it was.
bool clv_index_write_templ_file(GtkWidget *panel, const std::string &directory);
void clv_index_renew_use(GtkWidget *panel, const std::string &directory); // its names use other fields now
bool clv_index_is_changed(GtkWidget *panel);
void clv_index_clr(GtkWidget *panel);
