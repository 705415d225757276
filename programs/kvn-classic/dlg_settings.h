#pragma once

#include "classic_job.h"

#include "foundation/ini_file.h"

#include <gtk/gtk.h>

// How the pages of the job are shown, and how long a batch waits. True: the user has agreed to changes. The
// window stands where it did the last time, which `places` keeps.
bool dlg_settings(GtkWidget *parent, classic_job &job, ini_file &places);
