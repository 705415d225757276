#pragma once

#include "dialog/clv_dialog.h"

#include <string>

// Finds a job among all, the newest first: to open or edit it, which ends the dialog, or to finalize and
// delete jobs from here.
//
//     GtkWidget *browser = clv_job_browser_new();
//     clv_job_browser_set_policy(browser, JOB_BROWSER_OPEN_ONE);
//     if (clv_dialog_run_with_toplevel(browser, parent, false) == JOB_BROWSER_OPEN)
//         open(clv_job_browser_get_job_file(browser));
//     gtk_widget_destroy(browser);

enum clv_job_browser_result { JOB_BROWSER_CLOSED = 1, JOB_BROWSER_OPEN = 2, JOB_BROWSER_EDIT = 4 };

enum clv_job_browser_policy : unsigned {
    CLV_JOB_BROWSER_BUTTON_CLOSE = 0x1,
    CLV_JOB_BROWSER_BUTTON_OPEN = 0x2,
    CLV_JOB_BROWSER_BUTTON_EDIT = 0x4,
    CLV_JOB_BROWSER_BUTTON_FINALIZE = 0x8,
    CLV_JOB_BROWSER_BUTTON_FINALIZE_DELETE = 0x10,
    CLV_JOB_BROWSER_BUTTON_DELETE = 0x20,
    CLV_JOB_BROWSER_ACTIVATE_OPENS = 0x200, // Return and a double click
    CLV_JOB_BROWSER_ACTIVATE_EDITS = 0x400,
    CLV_JOB_BROWSER_SEVERAL = 0x800, // of the finalized jobs, or of all
    // What the programs ask for.
    JOB_BROWSER_ALL = 0x1bf,
    JOB_BROWSER_OPEN_ONE = 0x3bf,
    JOB_BROWSER_EDIT_ONE = 0x5bf,
    JOB_BROWSER_DELETE_SEVERAL = 0xa21,
};

GType clv_job_browser_get_type();

GtkWidget *clv_job_browser_new();
void clv_job_browser_set_policy(GtkWidget *browser, unsigned bits);
// Of the job window, to be shown after the dialog: 1 the job, 8 the names of its images.
void clv_job_browser_set_page(GtkWidget *browser, int page);
int clv_job_browser_get_page(GtkWidget *browser);
std::string clv_job_browser_get_job_file(GtkWidget *browser); // the pointer file; empty: none was chosen
