#pragma once

#include "dialog/widget_class.h"
#include "script/kvn_script.h"

// The page for combo boxes and radio groups in the editor of index fields. It keeps the choices that the
// field offers, and shows nothing itself: they are edited in a dialog of their own.

GType clv_index_combo_get_type();

GtkWidget *clv_index_combo_new();
// INDEX_INT, else texts. Choices that have no number get their place in the list.
void clv_index_combo_set_data_typ(GtkWidget *page, int type);
void clv_index_combo_set_element(GtkWidget *page, int element);     // 4: a radio group, else a combo box
void clv_index_combo_set_path_browser(GtkWidget *page, bool paths); // the values are folders

void clv_index_combo_set_script_item(GtkWidget *page, const kvn_script_item &item); // takes its choices
void clv_index_combo_get_script_item(GtkWidget *page, kvn_script_item &item);       // adds them to a new item
void clv_index_combo_entrys(GtkWidget *page);                                       // lets the user edit them
