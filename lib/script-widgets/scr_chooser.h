#pragma once

#include <gtk/gtk.h>

// Choices that hold for the whole program, in any window: each shows what is chosen elsewhere, too. A choice
// is kept in the settings and told on the signal bus.

GtkWidget *scr_templ_combo_new();   // the template of new jobs: "signal-script-templ-changed"
GtkWidget *scr_scanner_combo_new(); // "signal-script-scanner-changed", with "connect=yes"
GtkWidget *scr_view_combo_new();    // "signal-kvn-load-user-view"
// A size of documents that the open job keeps, for the scanner in this slot (script/script_module.h).
GtkWidget *scr_user_format_combo_new(int slot);

void scr_chooser_set_sensitive(GtkWidget *combo, bool on); // where the program's state would allow a choice
