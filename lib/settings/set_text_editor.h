#pragma once

#include "parameters/drx_par.h"

#include <gtk/gtk.h>

// The value editor (set_editors.h) for a setting that is a text: the attributes of its description say what
// the text means. `title` is for the dialogs that it opens.
GtkWidget *set_text_editor_new(const drx_par_entry &entry, const char *title);
