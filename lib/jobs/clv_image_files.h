#pragma once

#include "dialog/widget_class.h"
#include "job/image_files.h"
#include "job/job_paths.h"

#include <memory>

// The page of a job's output formats: which files finalize makes, what they are called, and the options of
// each format. Signals: "image-files-index-test", when the user wants to see what the names give;
// "image-files-check-error", after each change.

GType clv_image_files_get_type();

GtkWidget *clv_image_files_new();
// What the names may use. The page keeps the variables that its formats give in it, so that whoever shares
// the list can use them. Null: nothing but these.
void clv_image_files_set_index_list(GtkWidget *page, std::shared_ptr<clv_index_list> variables);
// The job's finalize settings, into which the choice of metadata goes at once. The owner writes their file.
void clv_image_files_set_cfg_finalize(GtkWidget *page, std::shared_ptr<kvn_cfg> finalize);

// Whose text files must not meet those of a format.
void clv_image_files_set_paths(GtkWidget *page, const job_paths &paths);

// A job's files. Formats are edited there, too: it is a copy to work on. 0, or 1, and the user has been told:
// all is as before.
int clv_image_files_load(GtkWidget *page, const std::string &directory);
int clv_image_files_save(GtkWidget *page, const std::string &directory);

std::string clv_image_files_check_error(GtkWidget *page); // a sentence for the user; empty: none
