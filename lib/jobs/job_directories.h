#pragma once

#include "dialog/clv_path_combo.h"

// The choices of where pages are captured, and where the files of finished jobs go. What the user chooses
// holds for new jobs of this program, too.
GtkWidget *job_capture_combo_new();
GtkWidget *job_finalize_combo_new();
