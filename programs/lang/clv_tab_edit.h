#pragma once

#include "dialog/widget_class.h"
#include "group.h"

// The list of all texts that are in use, with a search, and beside it the selected one to be translated.

GType clv_tab_edit_get_type();

// `changed` is called whenever the user changes anything. The accelerators are those of the window.
GtkWidget *clv_tab_edit_new(GtkAccelGroup *accelerators, std::function<void()> changed);
// Shows another table, which stays the caller's and must outlive the widget or the next call. Null: none.
// What was typed before does not reach the old one: clv_tab_edit_update does that.
void clv_tab_edit_set(GtkWidget *tab_edit, group_t *table);
void clv_tab_edit_update(GtkWidget *tab_edit);  // edits that are under way reach the table
void clv_tab_edit_refresh(GtkWidget *tab_edit); // the table has other texts or languages

void clv_tab_edit_first(GtkWidget *tab_edit);
void clv_tab_edit_prev(GtkWidget *tab_edit);
void clv_tab_edit_next(GtkWidget *tab_edit);
void clv_tab_edit_last(GtkWidget *tab_edit);
void clv_tab_edit_focus(GtkWidget *tab_edit); // the cursor goes to the translation; there is a table

// Leaves only what is not translated, or what has come since that time (0: ever).
void clv_tab_edit_empty(GtkWidget *tab_edit, bool only_untranslated);
void clv_tab_edit_whatsnew(GtkWidget *tab_edit, int64_t from);
