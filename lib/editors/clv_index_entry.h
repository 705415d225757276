#pragma once

#include "dialog/widget_class.h"
#include "naming/clv_index_string.h"

#include <memory>

// An entry for index strings such as "%s(job_name)-%04d(page_number)", or paths of them. It knows the
// variables that the text may use.

enum clv_index_entry_policy {
    INDEX_ENTRY_PATH = 1,        // a path: '\' is read as '/'
    INDEX_ENTRY_CHECK = 2,       // checks the text while it is typed, and marks one with an error
    INDEX_ENTRY_KEEP_BLANKS = 8, // those at the ends belong to the text
};

GType clv_index_entry_get_type();

GtkWidget *clv_index_entry_new();
void clv_index_entry_set_policy(GtkWidget *entry, int bits);
void clv_index_entry_clr_policy(GtkWidget *entry, int bits);
void clv_index_entry_set_text(GtkWidget *entry, const char *text); // null: empty
std::string clv_index_entry_get_text(GtkWidget *entry);
void clv_index_entry_set_index_list(GtkWidget *entry, std::shared_ptr<const clv_index_list> variables);

// As a row of a dialog, or of any box; see dialog/dialog_rows.h.
GtkWidget *clv_dialog_add_index_entry(GtkWidget *dialog, GtkWidget *box, const char *caption, int policy);
GtkWidget *clv_box_add_index_entry(GtkWidget *box, const char *caption, int policy);

void clv_index_entry_set_error(GtkWidget *entry, const std::string &message); // marks it; empty: no more
// "Image path:..." with the first error; empty: none. `wise` is the field's bit, flags those of
// clv_index_string_split; without a list only the syntax counts.
std::string clv_index_entry_changed(GtkWidget *entry, const clv_index_list *variables, unsigned wise,
                                    const char *label, unsigned flags);
