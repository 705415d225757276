#pragma once

#include "scan/drx_scan.h"

#include <gtk/gtk.h>

// A window that scans: what each run of its engine brings shows in a view as soon as it is there, first the
// preview, then the image; what the run has to say shows in a status widget. Both belong to the window, which
// ends the engine before them, on "destroy". Five callbacks of the engine are then taken: those of
// scan_message_follow, and the ones after a preview and an image.
void scan_view_follow(drx_scan_engine &engine, GtkWidget *view, GtkWidget *status);

// The same without the status, for a window with several views: `view` says which one takes the picture that
// has arrived; null: none. On the engine's thread.
void scan_pictures_follow(drx_scan_engine &engine,
                          std::function<GtkWidget *(const drx_scan_engine &now)> view);
