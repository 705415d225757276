#pragma once

#include "dialog/widget_class.h"
#include "naming/clv_index_list.h"

// The pieces of an index string as the rows of a table: they can be moved, removed and formatted. Signal:
// "index-string-changed" after each change of what they spell.

enum index_build_mode {
    INDEX_BUILD_APPEND,
    INDEX_BUILD_INSERT, // before the selected row, without one at the end
    INDEX_BUILD_PREPEND,
    INDEX_BUILD_REPLACE, // the selected row; without one nothing happens
};

GType clv_index_build_get_type();

GtkWidget *clv_index_build_new();
void clv_index_build_set_index_entry(GtkWidget *builder, clv_index_entry entry, index_build_mode mode);
void clv_index_build_remove_curr_entry(GtkWidget *builder); // the selected row
void clv_index_build_clean(GtkWidget *builder);             // no rows; the string stays until the next change
std::string clv_index_build_get_string(GtkWidget *builder);

GtkWidget *clv_index_build_get_view(GtkWidget *builder); // the table
