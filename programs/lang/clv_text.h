#pragma once

#include "dialog/widget_class.h"
#include "group.h"

// One item of the table: its translations and comments in the two languages chosen, to be edited, and where
// it is used. Edits reach the item when another one is shown, and with clv_text_update.

GType clv_text_get_type();

GtkWidget *clv_text_new(std::function<void()> changed); // called whenever the user types
// The item must live as long as it is shown. Null: none.
void clv_text_set(GtkWidget *text, const edit_langs &shown, const edit_t *group, item_t *item);
void clv_text_focus(GtkWidget *text, const group_t &table); // the cursor goes to the translation
void clv_text_update(GtkWidget *text);
// Forgets what was typed since the last update: the item has new texts.
void clv_text_drop(GtkWidget *text);
