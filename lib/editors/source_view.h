#pragma once

#include "dialog/widget_class.h"

#include <string>

// The text editor of all windows: a GtkTextView with undo (text_undo.h), and where it is wanted with line
// numbers and the colours of XML. It stays quick with long texts.

GType clv_source_view_get_type();
#define CLV_IS_SOURCE_VIEW(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_source_view_get_type())

GtkWidget *clv_source_view_new();
void clv_source_view_show_line_numbers(GtkWidget *view);
void clv_source_view_highlight_xml(GtkWidget *view);
void clv_source_view_set_text(GtkWidget *view, const char *text); // null: empty
std::string clv_source_view_get_text(GtkWidget *view);
