#pragma once

#include "pages/index_form.h"

#include <optional>
#include <string>

// What a user fills in for a job: the fields of the job's own form, or its name where the job has none. It
// emits "usr-var-changed" when the user edits one.

GType clv_job_usr_var_get_type();
GtkWidget *clv_job_usr_var_new();
const char *clv_get_default_job_index_script(); // the form with the name alone

// The form of a "job-index-script"; where it is missing or damaged, the name alone. A new job is shown
// the next number of its counter.
void clv_job_usr_var_set_script(GtkWidget *panel, const std::string &file, bool is_new, GtkWidget *parent);
bool clv_job_usr_var_is_disable_create_button(GtkWidget *panel); // no new job is made from one with this form

void clv_job_usr_var_get_cfg(GtkWidget *panel, std::shared_ptr<kvn_cfg> cfg); // shows its values
// Stores them there, with the job's name. False: not all, and the user has been told.
bool clv_job_usr_var_set_cfg(GtkWidget *panel, std::shared_ptr<kvn_cfg> cfg);
// After that, when the job is certain to be made: its counters go on, each to the number that it gets.
bool clv_job_usr_var_take_numbers(GtkWidget *panel, std::shared_ptr<kvn_cfg> cfg);
void clv_job_usr_var_set_focus(GtkWidget *panel);
void clv_job_usr_var_confirm(GtkWidget *panel); // the values are used: counters go on

// The field "job_name"; in a form without it, all values together.
std::string clv_job_usr_var_get_job_name(GtkWidget *panel);
bool clv_job_usr_var_is_complete(
    GtkWidget *panel); // there is a name, and each value is as long as it has to be
std::optional<std::string> clv_job_usr_var_get_val(GtkWidget *panel, const char *name); // none: no such field
int clv_job_usr_var_set_val(GtkWidget *panel, const char *name,
                            const char *value); // 1: the field does not take it
