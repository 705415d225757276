#pragma once

#include "finalize/finalize_job_request.h"
#include "finalize/finalize_queue_file.h"

#include <functional>
#include <gtk/gtk.h>

// The window of the finalize queue. A computer needs one queue: that of the program kvn-finalize while it
// runs, else that of the main program.

constexpr char FINALIZE_WINDOW_NAME[] = "ClvKorvaFinalize"; // as app_running knows it

GtkWidget *finalize_window_new();                 // not shown yet
GtkWidget *finalize_window_queue(GtkWidget *top); // its ClvFinalize

// For programs that give jobs to finalize, after kvn_read_env: the questions that come with it, and the
// queue. Its window shows up when a job starts, and closing only hides it. Null: finalize is switched off, or
// kvn-finalize runs, which comes to the front. `requested`: another job was given to it.
GtkWidget *finalize_init(std::function<void(const finalize_job_request &)> requested = {});
void finalize_present(); // brings the queue to the front, wherever it is
// How the job is doing now, by its id and capture path; FINALIZE_STATUS_NONE: no queue knows it any more.
void finalize_look(finalize_row &job);
void finalize_deinit(); // at the end of the program: a running job goes on at its next start
