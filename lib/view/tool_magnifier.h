#pragma once

#include <gtk/gtk.h>

#include <functional>

// A small window over a page that shows the part below it, at a zoom of its own. It is dragged, resized by
// its border, and zoomed and closed by its menu. `layer` is the GtkFixed that holds `draw`, a ClvDraw.
// `may_zoom` tells the user itself why not; may be empty.
void tool_magnifier_new(GtkWidget *layer, GtkWidget *draw, int x, int y, std::function<bool()> may_zoom = {});
