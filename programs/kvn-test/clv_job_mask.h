#pragma once

#include "dialog/widget_class.h"

// A page from the scanner, on which the tools of a mask are drawn. "signal-job-mask-scan" in its signal group
// fetches the next one.

GType clv_job_mask_get_type();

GtkWidget *clv_job_mask_new();
void clv_job_mask_set_tmp(GtkWidget *mask, const char *directory); // of the scans; null: the usual one
void clv_job_mask_set_scanner(GtkWidget *mask, const char *host, const char *proxy); // both may be null
void clv_job_mask_set_signal_group(GtkWidget *mask, const char *group);              // null: hears nothing
GtkWidget *clv_job_mask_get_view(GtkWidget *mask);                                   // the ClvView
