#pragma once

#include "dialog/widget_class.h"

#include <string>

// The main window: the open job with its pages, and everything that an operator does with it, as commands
// that buttons, keys, scripts and other programs send as signals.

GType clv_kvn_get_type();

// `top` is the window around it, whose title it writes. Null: a layout script shows it somewhere.
GtkWidget *clv_kvn_new(GtkWindow *top);

enum clv_kvn_mode {
    KVN_MODE_NONE = 0,
    KVN_MODE_VIEWER = 1, // there is a job, and no scanner
    KVN_MODE_SCAN = 2,
};

// Opens the job of this pointer file, and connects to the scanner when it is to scan. 0: also when there is
// no such job; 1: it cannot be opened, which the user was told.
int clv_kvn_open_job(GtkWidget *kvn, const std::string &job_file, clv_kvn_mode mode);
void clv_kvn_close_job(GtkWidget *kvn);
bool clv_kvn_if_job_open(GtkWidget *kvn);

// Asks whether to end the program, unless it is asked to (global_prop.exit_requested). False: it goes on.
bool clv_kvn_exit(GtkWidget *kvn);
