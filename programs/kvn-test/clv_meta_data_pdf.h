#pragma once

#include "dialog/widget_class.h"
#include "meta_data_pdf.h"

// The editor of a set of metadata for PDF documents: a row for its function, for the name that users choose
// it by, and for each text.

GType clv_meta_data_pdf_get_type();

GtkWidget *clv_meta_data_pdf_new();
// As with the set alone. 0, or 1: the user has been told.
int clv_meta_data_pdf_save(GtkWidget *editor, const std::string &path);
int clv_meta_data_pdf_read(GtkWidget *editor, const std::string &path, const std::string &name);
