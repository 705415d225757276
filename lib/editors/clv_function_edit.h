#pragma once

#include "dialog/clv_dialog.h"
#include "naming/clv_index_list.h"

#include <memory>

// The "Function Editor" writes one name function, and tells what is wrong with it while it is typed. Signal:
// "save-function", with the editor, each time the user saves; the owner takes the function then. The run
// gives 0 when the last thing was that.

enum function_edit_mode {
    FUNCTION_NEW = 0, // its name can be changed
    FUNCTION_IN_USE = 1,
    FUNCTION_NOT_IN_USE = 2,
};

// A new function may go into the texts of logs, text files, images and metadata.
constexpr unsigned FUNCTION_NEW_WISE = INDEX_FOR_TRACE_ENTRY | INDEX_FOR_TRACE_PREFIX |
                                       INDEX_FOR_TRACE_POSTFIX | INDEX_FOR_TEXT_ENTRY |
                                       INDEX_FOR_TRACE_ENTRY_PREFIX | INDEX_FOR_TRACE_ENTRY_POSTFIX |
                                       INDEX_FOR_META_DATA_SET | INDEX_FOR_IMAGE_TEXT;

GType clv_function_edit_get_type();

GtkWidget *clv_function_edit_new();
void clv_function_edit_set_mode(GtkWidget *editor, function_edit_mode mode);
void clv_function_edit_set_index_list(GtkWidget *editor, std::shared_ptr<const clv_index_list> variables);
void clv_function_edit_set_wise(GtkWidget *editor, unsigned wise);                    // where it may be used
void clv_function_edit_set_entry(GtkWidget *editor, const clv_index_entry &function); // after the list
clv_index_entry clv_function_edit_get_entry(GtkWidget *editor);
void clv_function_edit_set_changed(GtkWidget *editor, bool changed); // true: it can be saved as it is
