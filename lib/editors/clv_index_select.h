#pragma once

#include "dialog/clv_dialog.h"
#include "naming/clv_index_list.h"

#include <memory>
#include <string>

// The "Index String Editor": builds an index string from the variables that its field may use, and tells what
// is wrong with it while it is typed. The run gives 0 when the string is taken.

GType clv_index_select_get_type();

GtkWidget *clv_index_select_new();
void clv_index_select_set_policy(GtkWidget *dialog, int bits);        // clv_index_list_policy
void clv_index_select_set_wise(GtkWidget *dialog, unsigned mask);     // the variables offered
void clv_index_select_set_wise_rem(GtkWidget *dialog, unsigned mask); // and those that are not
void clv_index_select_set_flags(GtkWidget *dialog, unsigned flags);   // of clv_index_string_split
void clv_index_select_set_title(GtkWidget *dialog, const char *text, bool plain = false);
void clv_index_select_set_index_string(GtkWidget *dialog, std::shared_ptr<const clv_index_list> variables,
                                       const char *text);
std::string clv_index_select_get_index_string(GtkWidget *dialog);

// Edits the text of a ClvIndexEntry in the dialog, above the window of that, and destroys the dialog.
void clv_index_select_run(GtkWidget *dialog, GtkWidget *entry,
                          std::shared_ptr<const clv_index_list> variables);
// The same in a new dialog for the field that `wise` is the bit of.
void clv_index_select_edit(GtkWidget *entry, std::shared_ptr<const clv_index_list> variables, int policy,
                           unsigned wise);
