#pragma once

#include "dialog/clv_dialog.h"

#include <string>

// The job window: makes a new job from a template, or changes one that is there, on pages for its names,
// paths, output files and so on. Nothing of the job changes until a button says so.
//
//     GtkWidget *window = clv_job_new();
//     clv_job_load_job(window, pointer_file, JOB_PAGE_JOB); // without this, a new job
//     const int result = clv_dialog_run_with_toplevel(window, parent, false);
//     const std::string job_file = clv_job_get_job_file(window);
//     gtk_widget_destroy(window);

enum clv_job_exit {
    JOB_EXIT_CANCEL = 1,
    JOB_EXIT_VIEWER = 2, // open it to look at its pages only
    JOB_EXIT_SELECT = 3, // open it
    JOB_EXIT_CREATE = 4, // open it: it is new
    JOB_EXIT_FINALIZE = 5,
    JOB_EXIT_FINALIZE_DELETE = 6,
    JOB_EXIT_DELETE = 7,
};
enum clv_job_state {
    JOB_STATE_NONE = 0,
    JOB_STATE_NEW = 1,    // to be made from a template
    JOB_STATE_LOADED = 2, // one that is there
    JOB_STATE_UPDATE = 3, // the same, and nothing but saved
};
enum clv_job_page {
    JOB_PAGE_JOB = 1,
    JOB_PAGE_SCANNER = 2,
    JOB_PAGE_DIRECTORIES = 3,
    JOB_PAGE_HOTKEYS = 4,
    JOB_PAGE_JOB_INDEX = 5,
    JOB_PAGE_PAGE_INDEX = 6,
    JOB_PAGE_FUNCTIONS = 7,
    JOB_PAGE_IMAGE_FILES = 8,
    JOB_PAGE_TRACE_LOG = 9,
    JOB_PAGE_TEXT_FILES = 10,
    JOB_PAGE_PROPERTIES = 12,
    JOB_PAGE_FINALIZE = 13,
};
int clv_job_page_str_to_id(const char *name); // as signals name it, "image_names"; an unknown one: 1

GType clv_job_get_type();

GtkWidget *clv_job_new();
void clv_job_set_job_state(GtkWidget *window, clv_job_state state);
// By its pointer file. False: it is being finalized, or cannot be read, which the user has been told.
bool clv_job_load_job(GtkWidget *window, const std::string &job_file, int page);
void clv_job_set_job_page_focus(GtkWidget *window); // to what the user fills in for the job

// Of the job that was made or is loaded; empty: none.
std::string clv_job_get_job_file(GtkWidget *window);
std::string clv_job_get_job_capture_path(GtkWidget *window);
GtkWidget *clv_job_get_usr_var(GtkWidget *window); // the form of jobs/clv_job_usr_var.h
