#pragma once

#include "config/kvn_cfg.h"
#include "dialog/widget_class.h"

// The form for one settings item: its name, type, storage class, access and value. It changes the item
// itself, at every key, and emits "changed". What is no value of the type turns red and leaves the item as it
// was.

GType clv_cfg_edit_entry_get_type();
GtkWidget *clv_cfg_edit_entry_new();
// The item stays the caller's; null: none. The type of a group that has items is fixed.
void clv_cfg_edit_entry_set_item(GtkWidget *entry, kvn_cfg_item *item, bool has_items = false);
bool clv_cfg_edit_entry_is_valid(GtkWidget *entry); // nothing is red
