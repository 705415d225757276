#pragma once

#include "finalize/finalize_job_request.h"

#include <gtk/gtk.h>

// Tells in the main window what becomes of the jobs that were given to finalize, whichever program works at
// them: the one in work, or the last. A failure stays until the user has looked at the queue, which a click
// brings to the front. Hidden while there is nothing to tell.
GtkWidget *finalize_line_new();
void finalize_line_follow(GtkWidget *line, const finalize_job_request &request);
void finalize_line_go_on(GtkWidget *line); // with other work: what has ended well is old news
