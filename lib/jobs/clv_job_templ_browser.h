#pragma once

#include "dialog/clv_dialog.h"

#include <string>

// Chooses a job template, and says which of them the main window offers for quick selection. The run ends
// with 0 when one was chosen.

enum clv_job_templ_browser_mode {
    TEMPL_BROWSER_CHOOSE = 0,
    TEMPL_BROWSER_LOAD_SETTINGS = 1, // without those that ship
    TEMPL_BROWSER_SAVE_SETTINGS = 2,
};

GType clv_job_templ_browser_get_type();

GtkWidget *clv_job_templ_browser_new();
void clv_job_templ_browser_set_mode(GtkWidget *browser, clv_job_templ_browser_mode mode);
void clv_job_templ_browser_set_templ_id(GtkWidget *browser,
                                        const char *id); // selected at the start; null: none

// Of the chosen one; empty: none was.
std::string clv_job_templ_browser_get_templ_path(GtkWidget *browser);
std::string clv_job_templ_browser_get_templ_name(GtkWidget *browser);
std::string clv_job_templ_browser_get_templ_id(GtkWidget *browser);
