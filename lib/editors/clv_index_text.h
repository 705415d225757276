#pragma once

#include "dialog/widget_class.h"

#include <string>
#include <string_view>

// The editor for the functions that name pages, and for texts of pages: with line numbers, the colours of
// XML, and a line below that tells where the cursor is. Signal: "changed", on every change of the text.

GType clv_index_text_get_type();
#define CLV_IS_INDEX_TEXT(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_index_text_get_type())

GtkWidget *clv_index_text_new();
void clv_index_text_set_text(GtkWidget *editor, const char *text); // null: empty
std::string clv_index_text_get_text(GtkWidget *editor);
void clv_index_text_insert_at_cursor(GtkWidget *editor, std::string_view text); // as if it were typed
