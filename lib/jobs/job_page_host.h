#pragma once

#include "dialog/widget_class.h"
#include "jobs/job_draft.h"

// The job window, as its pages know it.
struct job_page_host {
    GtkWidget *dialog;
    job_draft &draft;                 // what they show, and store there
    std::function<void()> changed;    // the user has changed something
    std::function<void()> test_names; // he wants to see what the names give

    void tell(const char *text) const;
    std::shared_ptr<kvn_cfg> read(const char *name) const; // a damaged file is told, and shows nothing
};

// A row that only shows a text, which may be long.
GtkWidget *job_page_add_text(GtkWidget *dialog, GtkWidget *box, const char *caption);
void job_page_show_text(GtkWidget *label, const std::string &text);
