#pragma once

#include "classic_job.h"
#include "classic_options.h"

#include <gtk/gtk.h>

// Lets the user choose a job, or make one by giving it a new name.
enum dlg_job_result {
    DLG_JOB_CANCEL,
    DLG_JOB_OK,     // its scanner has answered; a new one has its folders and its file
    DLG_JOB_VIEWER, // its pages are to be looked at, without a scanner
};
// `job` is proposed, and becomes the one chosen: none after Cancel. `options` has what a new one starts with.
dlg_job_result dlg_job(GtkWidget *parent, classic_job &job, const classic_options &options);
