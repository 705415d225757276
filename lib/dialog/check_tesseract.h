#pragma once

#include <gtk/gtk.h>

#include <cstdint>

// Before text recognition or PDF output: tells the user which of the programs that it needs are not
// installed, and where to get them. Tells how many are missing. `parent` may be null.
int check_tesseract(GtkWidget *parent, bool needs_pdf);
int check_tesseract_options(GtkWidget *parent, bool needs_pdf, uint32_t present); // kvn_tool bits
